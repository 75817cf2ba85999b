/** A street grid to drag, in the place of a real map. The server puts `places` before it. */
class StreetMap {
  /**
   * `element` may be an id or the element itself, and `center` is longitude first.
   */
  constructor(element, { center: [lng, lat] = [120.1636, 30.2641], zoom = 16 } = {}) {
    this.box = typeof element === 'string' ? document.getElementById(element) : element
    this.center = { lng, lat }
    // Pixels for one degree east. The world is 256 px wide at zoom 0 and doubles with each level,
    // so zoom 16 gives 16777216 / 360, about 46603.
    this.scale = (256 * 2 ** zoom) / 360
    this.listeners = []
    this.canvas = document.createElement('canvas')
    this.canvas.style.cssText = 'display:block;width:100%;height:100%;touch-action:none;cursor:grab'
    this.box.append(this.canvas)
    this.canvas.addEventListener('pointerdown', (event) => this.drag(event))
    // Observing a box that has a size reports it once at the start, so the first drawing comes
    // from here too.
    new ResizeObserver(() => this.draw()).observe(this.box)
  }
  getCenter() {
    const { lng, lat } = this.center
    return { lng, lat, getLng: () => lng, getLat: () => lat }
  }
  setCenter(to) {
    const [lng, lat] = Array.isArray(to) ? to : [to.lng, to.lat]
    this.center = { lng, lat }
    this.draw()
    // Put off until the caller has finished, so a listener added right after this call still hears
    // of the move.
    setTimeout(() => this.tell())
  }
  on(event, listener) {
    if (event === 'moveend') this.listeners.push(listener)
  }
  tell() {
    for (const listener of this.listeners) listener()
  }
  /** pixels for one degree north */
  get north() {
    // Degrees of longitude shrink away from the equator while the map keeps its shape, so a degree
    // north needs more pixels: about 53957 at latitude 30.26 against 46603 for one east.
    return this.scale / Math.cos((this.center.lat * Math.PI) / 180)
  }
  drag(start) {
    const { lng, lat } = this.center
    this.canvas.setPointerCapture(start.pointerId)
    // Counts from where the drag began, not from the last event, so rounding doesn't add up.
    // Dragging 466 px to the right moves the centre about 0.01 degrees west.
    const move = ({ clientX, clientY }) => {
      this.center = {
        lng: lng - (clientX - start.clientX) / this.scale,
        lat: lat + (clientY - start.clientY) / this.north,
      }
      this.draw()
    }
    this.canvas.addEventListener('pointermove', move)
    const end = () => {
      this.canvas.removeEventListener('pointermove', move)
      // A press without movement leaves the centre as it was and tells nobody.
      if (this.center.lng !== lng || this.center.lat !== lat) this.tell()
    }
    this.canvas.addEventListener('lostpointercapture', end, { once: true })
  }
  draw() {
    const { clientWidth: width, clientHeight: height } = this.box
    const ratio = devicePixelRatio || 1
    // Setting the size also clears the canvas and resets its transform, so the scaling below
    // doesn't pile up from one drawing to the next.
    Object.assign(this.canvas, { width: width * ratio, height: height * ratio })
    const g = this.canvas.getContext('2d')
    g.scale(ratio, ratio)
    const x = (lng) => width / 2 + (lng - this.center.lng) * this.scale
    const y = (lat) => height / 2 - (lat - this.center.lat) * this.north
    g.fillStyle = '#f4f2ee'
    g.fillRect(0, 0, width, height)
    const step = 0.0022
    // Blocks are numbered from degree zero, not from the edge of the view, so they keep their
    // colour and place while the map is dragged.
    const first = {
      lng: Math.floor((this.center.lng - width / 2 / this.scale) / step),
      lat: Math.floor((this.center.lat - height / 2 / this.north) / step),
    }
    const count = { lng: Math.ceil(width / this.scale / step) + 1, lat: Math.ceil(height / this.north / step) + 1 }
    for (let i = first.lng; i <= first.lng + count.lng; i++) {
      for (let j = first.lat; j <= first.lat + count.lat; j++) {
        // A fixed pattern in place of chance: block (0, 0) gives 0 and is green, (5, 0) gives 365
        // % 11 = 2 and is beige, (1, 0) gives 7 and stays background.
        const kind = Math.abs((i * 73 + j * 151) % 11)
        if (kind > 2) continue
        g.fillStyle = ['#d5ebcf', '#cfe6f5', '#ece6dc'][kind]
        g.fillRect(x(i * step), y((j + 1) * step), step * this.scale, step * this.north)
      }
    }
    const road = (from, to, wide) => {
      // Two strokes, the first 2 px wider, leave an edge of 1 px on both sides of the road.
      for (const [colour, more] of [
        ['#e2ddd3', 2],
        [wide ? '#ffe9b8' : '#ffffff', 0],
      ]) {
        g.strokeStyle = colour
        g.lineWidth = (wide ? 13 : 6) + more
        g.beginPath()
        g.moveTo(...from)
        g.lineTo(...to)
        g.stroke()
      }
    }
    for (let i = first.lng; i <= first.lng + count.lng; i++) road([x(i * step), 0], [x(i * step), height], i % 4 === 0)
    for (let j = first.lat; j <= first.lat + count.lat + 1; j++)
      road([0, y(j * step)], [width, y(j * step)], j % 4 === 0)
    g.font = '12px "PingFang SC","Noto Sans SC","Noto Sans CJK SC",sans-serif'
    g.textAlign = 'center'
    for (const { name, lng, lat } of places) {
      g.fillStyle = '#ff6e39'
      g.beginPath()
      // 7 is more than a full turn of 2π, so the circle closes.
      g.arc(x(lng), y(lat), 4, 0, 7)
      g.fill()
      g.lineWidth = 3
      g.strokeStyle = '#fff'
      g.strokeText(name, x(lng), y(lat) + 18)
      g.fillStyle = '#4e5969'
      g.fillText(name, x(lng), y(lat) + 18)
    }
  }
}
globalThis.AMap = { Map: StreetMap }
