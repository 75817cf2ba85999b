export class ClientUserLocation {
  constructor(
    /** in degrees */
    readonly longitude: number,
    readonly latitude: number,
    readonly details: Record<string, string> = {},
  ) {}

  toString(): string {
    return `${this.longitude}:${this.latitude}:${JSON.stringify(this.details)}`
  }
}
