/*
 * Draws one map in an embedded page and links it to the page around it. Centre, zoom and script
 * address come from the query; once the script has loaded, movements of the map are posted out
 * through the host bridge, and commands from the parent window move it or mark a spot.
 */
import { log } from '@/host/log'
import type { MapCommand, MapNews } from '@/host/elements/mapMessages'
import { loadMapScript, type WebMap, type WebMapService } from '../mapScript'

const query = new URLSearchParams(location.search)
/**
 * A name missing from the query gives 0, since `Number(null)` is 0.
 */
const given = (name: string) => Number(query.get(name))

const tell = (news: MapNews) => window.hostBridge?.postMessage({ data: news })

function show({ Map: Picture, CircleMarker }: WebMapService) {
  const map: WebMap = new Picture('map', {
    center: [given('longitude'), given('latitude')],
    zoom: given('scale'),
    viewMode: '2D',
    resizeEnable: true,
  })
  const tellRegion = (type: 'begin' | 'end') => () => {
    const { lng: longitude, lat: latitude } = map.getCenter()
    tell({ map: type, longitude, latitude })
  }
  map.on('movestart', tellRegion('begin'))
  map.on('moveend', tellRegion('end'))

  window.addEventListener('message', ({ data, source }: MessageEvent<Partial<MapCommand> | null>) => {
    if (source !== window.parent || !data) return
    const { longitude = 0, latitude = 0 } = data
    if (data.map === 'move') {
      if (data.scale !== undefined) map.setZoom?.(data.scale)
      map.setCenter([longitude, latitude])
    }
    if (data.map === 'here' && CircleMarker) {
      const look = { radius: 7, fillColor: '#1677ff', fillOpacity: 1, strokeColor: '#ffffff', strokeWeight: 3 }
      map.add?.(new CircleMarker({ center: [longitude, latitude], ...look }))
    }
  })
  // Told last, when the listener above is in place: a command sent in answer finds it.
  tell({ map: 'ready' })
}

loadMapScript(query.get('script') ?? '')
  .then(() => window.AMap && show(window.AMap))
  .catch((failure: unknown) => log('warn', '[map-view] no map', failure))
