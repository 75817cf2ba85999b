/** GCJ-02, as every position the app handles. */
export interface Position {
  longitude: number
  latitude: number
}

const { PI, abs, cos, sin, sqrt } = Math

/** Krasovsky's ellipsoid: half of the long axis in metres, square of the eccentricity. */
const axis = 6378245
const flatness = 0.006693421622965943

/** Roughly the country; elsewhere maps use the device's own coordinates. */
const isShifted = ({ longitude, latitude }: Position) =>
  longitude >= 72.004 && longitude <= 137.8347 && latitude >= 0.8293 && latitude <= 55.8271

/** Device coordinates (WGS-84) as the country's maps draw them. */
export function toGcj02(position: Position): Position {
  if (!isShifted(position)) return position
  const { longitude, latitude } = position
  const x = longitude - 105
  const y = latitude - 35

  const ripple = 20 * sin(6 * PI * x) + 20 * sin(2 * PI * x)
  const waves = (at: number, long: number) =>
    20 * sin(PI * at) + 40 * sin((PI * at) / 3) + long * sin((PI * at) / 12) + 2 * long * sin((PI * at) / 30)
  const north =
    -100 + 2 * x + 3 * y + 0.2 * y * y + 0.1 * x * y + 0.2 * sqrt(abs(x)) + ((ripple + waves(y, 160)) * 2) / 3
  const east = 300 + x + 2 * y + 0.1 * x * x + 0.1 * x * y + 0.1 * sqrt(abs(x)) + ((ripple + waves(x, 150)) * 2) / 3

  const angle = (latitude * PI) / 180
  const curve = 1 - flatness * sin(angle) ** 2
  const metresPerDegreeNorth = (((axis * (1 - flatness)) / curve ** 1.5) * PI) / 180
  const metresPerDegreeEast = ((axis / sqrt(curve)) * cos(angle) * PI) / 180
  return { longitude: longitude + east / metresPerDegreeEast, latitude: latitude + north / metresPerDegreeNorth }
}
