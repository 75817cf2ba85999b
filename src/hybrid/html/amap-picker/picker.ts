/*
 * Runs the page on which a place is picked: the start position and the service addresses come from
 * the page's query, then the map script is loaded and the map, the list and the search field are
 * tied together. A map move ends in `loadAroundCenter`, a typed word in `searchByKeyword`, and
 * both fill the list through `renderPois`, which also sets `selected`. Each request takes a new
 * `requestSerial` before it waits and compares it afterwards, so an outdated answer changes
 * nothing. The choice leaves through `confirm` and `answer` as one message over the bridge,
 * followed by a step back.
 */
import { isSameSpot, isValidCoordinate, UNNAMED_SPOT } from '@/base/place/coordinates'
import { toNumberOrNull } from '@/base/values'
import { after } from '@/host/clock'
import { bridge, isBridgeReady, pageAddress } from '@/host/frame/kit'
import type { MapPickerMessage, Position } from '@/host/location'
import { log } from '@/host/log'
import { loadMapScript, type WebMap } from '../mapScript'
import { createPoi, normalizeAddress, type PickerPoi, type ServicePlace } from './places'
import { requestPart } from './requests'

const DEFAULT_CENTER: Position = { longitude: 116.3974, latitude: 39.9093 }

/** ms */
const MOVE_PAUSE = 260
const RECENTER_PAUSE = 300
const SEARCH_LEAVE_PAUSE = 160
const BACK_PAUSE = 120
const BRIDGE_PAUSE = 80

/**
 * Places for which `createPoi` finds no position drop out here; the index still counts them, as it
 * is the place's rank in the answer.
 */
const toRows = (places: ServicePlace[] | undefined): PickerPoi[] =>
  (places ?? []).flatMap((place, index) => createPoi(place, index) ?? [])

/**
 * Without an address the row is called `UNNAMED_SPOT` while `address` stays empty, so the app is
 * not handed a placeholder as an address.
 */
const centerRow = ({ longitude, latitude }: Position, address = ''): PickerPoi => ({
  id: `center-${longitude}-${latitude}`,
  name: address || UNNAMED_SPOT,
  address,
  displayAddress: address,
  longitude,
  latitude,
})

/**
 * The element's type is asserted, not checked: the caller has to name the kind that the page
 * really holds.
 */
function element<E extends HTMLElement = HTMLElement>(id: string): E {
  const found = document.getElementById(id)
  if (!found) throw new Error(`The page lacks #${id}`)
  return found as E
}

function postToApp(message: MapPickerMessage, goBack = false): void {
  const host = bridge()
  if (!host) {
    // While the bridge is not ready the same call comes back every 80 ms, without a limit. Once it
    // is ready and there is still no host, the message is dropped.
    if (!isBridgeReady()) after(BRIDGE_PAUSE, () => postToApp(message, goBack))
    return
  }
  host.postMessage({ data: message })
  if (goBack) after(BACK_PAUSE, () => host.navigateBack({ delta: 1 })) // the host takes the message first
}

/** Lets the buyer pick a place by moving a map, from the places around its centre or by a search. */
export function startMapPicker(loadMap = loadMapScript): void {
  const { query } = pageAddress()
  // A missing or unreadable parameter turns into NaN, not 0, since 0 is a real coordinate.
  const [longitude, latitude] = ['longitude', 'latitude'].map((name) => toNumberOrNull(query.get(name)) ?? NaN)
  // The pair counts as a whole: one bad half sends the map to `DEFAULT_CENTER`.
  const initialCenter =
    longitude !== undefined && latitude !== undefined && isValidCoordinate(longitude, latitude)
      ? { longitude, latitude }
      : DEFAULT_CENTER

  const keyword = element<HTMLInputElement>('keyword')
  const list = element('poiList')
  const stateText = element('stateText')

  let map: WebMap | undefined
  /** Where the map stands as far as this page knows: a move that ends elsewhere is the buyer's. */
  let knownCenter = initialCenter
  let selected: PickerPoi | undefined
  /** Only the answer to the latest request is shown. */
  let requestSerial = 0
  let cancelReload = () => {}

  function mapCenter(): Position {
    if (!map) return initialCenter
    const { lng, lat } = map.getCenter()
    return { longitude: lng, latitude: lat }
  }

  function showState(text: string) {
    stateText.textContent = text
    stateText.hidden = !text
  }

  // --- the list

  function mark(poi: PickerPoi | undefined) {
    selected = poi
    for (const row of list.querySelectorAll('button')) {
      // With no `poi` the comparison is against undefined, which no row's id equals, so every row
      // is unmarked.
      row.setAttribute('aria-selected', String(row.dataset.id === poi?.id))
    }
  }

  function drawRow(poi: PickerPoi): HTMLElement {
    const row = document.createElement('button')
    row.type = 'button'
    row.dataset.id = poi.id
    row.setAttribute('role', 'option')
    for (const text of [poi.name, poi.displayAddress || poi.address || '暂无详细地址']) {
      row.appendChild(document.createElement('span')).textContent = text
    }
    row.addEventListener('click', () => selectPoi(poi))
    return row
  }

  // The first row is selected unless the caller says otherwise; an empty list selects nothing.
  // Marking comes last because it walks the rows now in the list.
  function renderPois(rows: PickerPoi[], selection = rows[0]) {
    list.replaceChildren(...rows.map(drawRow))
    list.scrollTop = 0
    mark(selection)
  }

  function centerMap(position: Position) {
    // Noted before the map moves, so that the `moveend` which follows is recognised as the page's
    // own. Otherwise a tap on a row would replace the list with the surroundings of that row.
    knownCenter = position
    map?.setCenter([position.longitude, position.latitude])
  }

  /** From here on, neither an answer under way nor the map's last move changes what is selected. */
  function dropAnswers(): number {
    cancelReload()
    return ++requestSerial
  }

  function selectPoi(poi: PickerPoi) {
    dropAnswers()
    // The dropped request will not clear its "loading" text any more, so it is cleared here.
    showState('')
    mark(poi)
    centerMap(poi)
  }

  // --- places

  async function loadAroundCenter() {
    const center = mapCenter()
    // Leaves before `dropAnswers`, so a request under way and the present list stay as they are.
    if (!isValidCoordinate(center.longitude, center.latitude)) return
    const request = dropAnswers()
    showState('正在加载附近地点...')
    try {
      const { formatted_address: address, pois } = await requestPart<{
        formatted_address?: unknown
        pois?: ServicePlace[]
      }>('regeocode', query.get('reverseGeocodeUrl') ?? '', {
        location: `${center.longitude},${center.latitude}`,
        radius: 1000,
        extensions: 'all',
        roadlevel: 0,
        output: 'json',
      })
      if (request !== requestSerial) return
      // The centre goes first and is therefore what is selected until the buyer taps another row.
      renderPois([centerRow(center, normalizeAddress(address)), ...toRows(pois)])
      showState('')
    } catch (failure) {
      // An outdated failure is as silent as an outdated answer, or it would wipe the rows of a
      // newer request.
      if (request !== requestSerial) return
      log('error', '[amap-picker] 附近地点查询失败:', failure)
      renderPois([centerRow(center)])
      showState('附近地点加载失败，仍可确认地图中心位置')
    }
  }

  /** The map shows another place now, so what was selected before must not be taken for it. */
  function reloadAfter(pause: number) {
    // This also stops the timer of the move before: moves less than 260 ms apart end in one
    // request, for the last centre.
    dropAnswers()
    mark(undefined)
    cancelReload = after(pause, loadAroundCenter)
  }

  async function searchByKeyword() {
    const keywords = keyword.value.trim()
    // An empty field means the places around the centre, which is also how the first list after
    // the map's start comes about.
    if (!keywords) return loadAroundCenter()
    const center = mapCenter()
    const request = dropAnswers()
    showState('正在搜索地点...')
    try {
      const pois = await requestPart<ServicePlace[]>('pois', query.get('placeSearchUrl') ?? '', {
        keywords,
        location: `${center.longitude},${center.latitude}`,
        sortrule: 'distance',
        offset: 20,
        page: 1,
        extensions: 'base',
        output: 'json',
      })
      if (request !== requestSerial) return
      const rows = toRows(pois)
      renderPois(rows)
      showState(rows.length ? '' : '没有找到相关地点')
      // The map follows the first hit, and `centerMap` keeps that move from reloading the list.
      // Without a hit the map stays, nothing is selected and `confirm` falls back to the centre.
      if (rows[0]) centerMap(rows[0])
    } catch (failure) {
      if (request !== requestSerial) return
      log('error', '[amap-picker] 关键词搜索失败:', failure)
      // The former rows and their selection stay, unlike after a failed look around the centre.
      showState('搜索失败，请检查网络后重试')
    }
  }

  // --- search mode: a smaller map, more room for the list

  let cancelLeaving = () => {}
  const setSearchMode = (on: boolean) => document.body.classList.toggle('searching', on)

  function enterSearchMode() {
    // A focus that returns within 160 ms of the blur keeps the mode on.
    cancelLeaving()
    setSearchMode(true)
  }
  /** Not at once: a tap on a row has to land before the layout moves. */
  function leaveSearchMode() {
    cancelLeaving = after(SEARCH_LEAVE_PAUSE, () => setSearchMode(false))
  }
  function cancelSearchMode() {
    dropAnswers()
    keyword.value = ''
    keyword.blur()
    // Has to follow `blur()`, whose event runs `leaveSearchMode` at once and starts the timer that
    // is stopped here.
    cancelLeaving()
    setSearchMode(false)
    if (map) void loadAroundCenter()
  }

  // --- the map

  function showMapError(message: string) {
    const panel = element('mapError')
    panel.textContent = message
    panel.hidden = false
    showState('地图加载失败')
    // Goes past `answer` and without a step back: the page stays open, and the buyer's own answer
    // can still be sent.
    postToApp({ action: 'error', message })
  }

  function initMap() {
    if (!window.AMap) return showMapError('高德地图脚本加载异常，请稍后重试')
    try {
      const center: [number, number] = [initialCenter.longitude, initialCenter.latitude]
      map = new window.AMap.Map('map', { center, zoom: 16, viewMode: '2D', resizeEnable: true })
      map.on('moveend', () => {
        const center = mapCenter()
        // Moves made through `centerMap` end at `knownCenter` and stop here.
        if (isSameSpot(center, knownCenter)) return
        knownCenter = center
        reloadAfter(MOVE_PAUSE)
      })
    } catch (failure) {
      log('error', '[amap-picker] 地图初始化失败:', failure)
      return showMapError('高德地图初始化失败，请检查 Key 与安全密钥配置')
    }
    // Not `loadAroundCenter` directly: the buyer may have typed a word while the script was
    // loading.
    void searchByKeyword()
  }

  function loadAmapScript() {
    const address = query.get('amapScriptUrl')
    if (!address) return showMapError('未配置高德地图代理地址，请检查 API 配置')
    // The second argument hears of a failed load alone; `initMap` reports its own failures with
    // their own texts.
    loadMap(address).then(initMap, () => showMapError('高德地图加载失败，请检查网络连接'))
  }

  function recenter() {
    if (!map) return
    centerMap(initialCenter)
    // `centerMap` makes its `moveend` count as known, so the reload has to be asked for. It reads
    // the centre from the map once the 300 ms are over.
    reloadAfter(RECENTER_PAUSE)
  }

  // --- the answer

  let answered = false
  function answer(message: MapPickerMessage) {
    // A second tap during the 120 ms before the page closes would otherwise send another message
    // and step back twice.
    if (answered) return
    answered = true
    postToApp(message, true)
  }

  function confirm() {
    // Between a move and the new list nothing is selected; the bare centre is taken then, without
    // an address.
    const { longitude, latitude, name, address } = selected ?? centerRow(mapCenter())
    if (isValidCoordinate(longitude, latitude)) {
      answer({ action: 'selected', data: { longitude, latitude, name, address } })
    }
  }

  // A browser may restore the old text on a reload, and the first search would then look for it.
  keyword.value = ''
  keyword.addEventListener('focus', enterSearchMode)
  keyword.addEventListener('blur', leaveSearchMode)
  keyword.addEventListener('keydown', (event) => {
    // an input method ends its word with the same key, in some engines after the composition, with 229 as its code
    if (event.key !== 'Enter' || event.isComposing || event.keyCode === 229) return
    event.preventDefault()
    keyword.blur() // the keyboard covers what is found
    void searchByKeyword()
  })
  element('searchButton').addEventListener('click', () => void searchByKeyword())
  element('cancelSearchButton').addEventListener('click', cancelSearchMode)
  element('locateButton').addEventListener('click', recenter)
  element('finishButton').addEventListener('click', confirm)
  element('backButton').addEventListener('click', () => answer({ action: 'canceled' }))
  loadAmapScript()
}
