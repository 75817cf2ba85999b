/*
 * Draws the app's own pictures as SVG when they are asked for by their storage key. `drawAppImage`
 * strips the key down to a path and tries three tables in turn: goods categories by file name,
 * full drawings by path, plain icons by file name. A key of the right form that is in none of them
 * still gets a general picture, while any other key gives undefined. The helpers above the tables
 * compose backgrounds, titles and posters from the shared drawing functions.
 */
import type { Tone } from '../picture'
import { colours, draw, icon, plated, svg, words } from './draw'

/**
 * Has the same `light` and `deep` that `backdrop` takes from `colours`, so `svg` accepts it in
 * place of a tone.
 */
const BRAND = { light: '#ff9a5f', deep: '#ff5a24', ink: '#a82f08' }

/** The ear of wheat of the app's own icon. */
const EAR =
  'M18 8.5c.9 1.2 1.4 2.5 1.4 3.9 0 1.5-.5 2.8-1.4 4-.9-1.2-1.4-2.5-1.4-4 0-1.4.5-2.7 1.4-3.9ZM16.7 21.9c-3.3-.3-5.4-2.2-5.9-5.6 3.4.3 5.4 2.2 5.9 5.6ZM16.7 27.4c-3.3-.3-5.4-2.2-5.9-5.6 3.4.3 5.4 2.2 5.9 5.6ZM19.3 21.9c3.3-.3 5.4-2.2 5.9-5.6-3.4.3-5.4 2.2-5.9 5.6ZM19.3 27.4c3.3-.3 5.4-2.2 5.9-5.6-3.4.3-5.4 2.2-5.9 5.6ZM17.2 18.5a.8.8 0 0 1 1.6 0v13a.8.8 0 0 1-1.6 0Z'

/** White, in a square of this size. */
const wheat = (x: number, y: number, size: number) =>
  `<svg x="${x}" y="${y}" width="${size}" height="${size}" viewBox="6 8 24 24"><path fill="#fff" d="${EAR}"/></svg>`

/**
 * The ear is centred: 40 on each side and 160 for itself make the 240 of the square.
 */
const logo = () => svg(240, 240, BRAND, `<rect width="240" height="240" rx="67" fill="#ff6e39"/>${wheat(40, 40, 160)}`)

/** A page's background: a colour that fades into the page, with a few things to the right when there are any. */
function backdrop(width: number, height: number, tone: Tone, icons: string[] = []): string {
  const { light, deep } = colours[tone]
  // Place and size are shares of the picture, so the group keeps its position in any format: 750 ×
  // 460 puts it at 555, 331.2 with size 184.
  const things = icons.length ? plated(icons, width * 0.74, height * 0.72, height * 0.4) : ''
  // `light` and `deep` change places here compared with the tone's other pictures; the rest of the
  // tone stays as it is.
  return svg(
    width,
    height,
    { ...colours[tone], light: deep, deep: light },
    `<rect width="${width}" height="${height}" fill="url(#ground)"/><circle cx="${width * 0.9}" cy="${height * 0.06}" r="${width * 0.36}" fill="url(#light)"/><circle cx="${width * 0.08}" cy="${height * 0.4}" r="${width * 0.24}" fill="url(#light)"/>${things}`,
  )
}

/**
 * The width grows with the text: 64 for each character at a size of 62, plus 24 for the margin and
 * the slant. Four characters give 280. Longer titles therefore need no change here.
 */
const title = (text: string, ink: string) =>
  svg(text.length * 64 + 24, 88, BRAND, `<g transform="skewX(-8)">${words(text, { x: 20, y: 66, size: 62, ink })}</g>`)

/**
 * One icon on a fixed ground; `plainIcons` chooses which one.
 */
const plain = (name: string) => svg(160, 160, colours.peach, icon(name, 80, 146, 132))

/** 600 × 900, with room for the code at (168, 358), 264 wide. */
const invitationPoster = () =>
  svg(
    600,
    900,
    BRAND,
    `<rect width="600" height="900" fill="url(#ground)"/><circle cx="520" cy="80" r="190" fill="url(#light)" opacity=".5"/>${wheat(262, 44, 76)}${words('酥禾仓|邀你一起轻松进货', { x: 300, y: 178, size: 60, ink: '#fff', anchor: 'middle' })}<rect x="60" y="290" width="480" height="440" rx="36" fill="#fff"/><rect x="156" y="346" width="288" height="288" rx="16" fill="#fff" stroke="#ffd9c7" stroke-width="4"/>${words('扫码注册，领新人好礼', { x: 300, y: 690, size: 30, ink: '#4e5969', anchor: 'middle' })}${plated(['bread', 'croissant', 'shortcake'], 300, 850, 110)}`,
  )

/**
 * Only looks like a code: its marks are fixed and carry no content.
 */
const qrSample = () => {
  // The even-odd rule cuts the inner square of 26 out of the outer one of 42, which leaves a ring
  // 8 wide. The dot of 14 sits in the middle, as 14 + 14 + 14 is 42.
  const eye = (x: number, y: number) =>
    `<path d="M${x} ${y}h42v42h-42zM${x + 8} ${y + 8}v26h26v-26z" fill-rule="evenodd"/><rect x="${x + 14}" y="${y + 14}" width="14" height="14"/>`
  // A 4 × 4 grid in the corner without an eye. The filter drops a dot where i * 3 + j * 5 divides
  // by 4, which happens just where i equals j: (1, 1) gives 8 and goes, (0, 1) gives 5 and stays.
  // So 12 of 16 remain, with the diagonal empty.
  const dots = [82, 94, 106, 118].flatMap((x, i) =>
    [82, 94, 106, 118]
      .filter((_, j) => (i * 3 + j * 5) % 4)
      .map((y) => `<rect x="${x}" y="${y}" width="9" height="9"/>`),
  )
  // Eyes in three corners; they end at 72 on the sides facing the dots, which begin at 82, so
  // nothing overlaps.
  return svg(160, 160, BRAND, `<g fill="#1d2129">${eye(30, 30)}${eye(88, 30)}${eye(30, 88)}${dots.join('')}</g>`)
}

/** Below `pages/`, without extension. What isn't here is an icon of `plainIcons`, or a picture by chance. */
const images: Record<string, () => string> = {
  'assistant/create-team-book/create-team': () => backdrop(750, 460, 'peach', ['ledger', 'woman-cook', 'man-cook']),
  'assistant/create-team-book/join-team': () => backdrop(750, 460, 'honey', ['handshake', 'ledger']),
  'assistant/invite-team-members/avatar': () => draw('avatar', 'peach', ['ledger']),
  'assistant/invite-team-members/background': () => backdrop(750, 1624, 'peach'),
  'assistant/invite-team-members/qr-sample': qrSample,
  'assistant/personal': () => backdrop(750, 528, 'peach'),
  'assistant/team': () => backdrop(750, 528, 'sky'),
  'circle/bg': () => backdrop(750, 600, 'peach'),
  'circle/hot-search-title': () => title('烘焙热搜', '#ff5a24'),
  'home/activity-title': () => title('精选活动', '#ff5a24'),
  'home/content-category-banner-1': () =>
    draw('banner', 'sage', ['open-book', 'bread', 'egg'], '配方素材馆|图文视频，拿来就用'),
  'home/content-list-banner-1': () =>
    draw('banner', 'lilac', ['framed-picture', 'shortcake'], '产品图片|门店上新省心省力'),
  'home/home-6-limited-offer-banner': () =>
    draw('banner', 'rose', ['alarm-clock', 'cheese-wedge'], '限时特惠|好料低价，手慢无'),
  'home/home-bg-placeholder': () => backdrop(750, 900, 'peach'),
  'home/limited-offer-background': () => backdrop(702, 420, 'rose'),
  'home/limited-time-promotion': () => title('限时特惠', '#e8380d'),
  'home/select-goods': () => title('精选好货', '#ff6e39'),
  'login/bg': () => backdrop(750, 1624, 'peach'),
  'login/logo': logo,
  'product/list/bg': () =>
    svg(
      750,
      560,
      BRAND,
      `<rect width="750" height="560" fill="url(#ground)"/><circle cx="640" cy="90" r="220" fill="url(#light)" opacity=".5"/>${plated(['alarm-clock', 'butter', 'bread'], 586, 330, 170)}`,
    ),
  'product/list/limited-time-promotion': () => title('限时特惠', '#fff'),
  'recruitment/hero': () => backdrop(750, 520, 'sky', ['briefcase', 'cook']),
  'resource/banner': () => draw('banner', 'mint', ['handshake', 'wrapped-gift'], '资源广场|找资源，更省心'),
  'supplier/home/bg': () => backdrop(750, 560, 'honey'),
  'user/background': () => backdrop(750, 640, 'peach'),
  'user/coupon-center/hero': () =>
    svg(
      750,
      480,
      BRAND,
      `<rect width="750" height="480" fill="url(#ground)"/>${words('领券中心|先领券，再进货', { x: 56, y: 230, size: 68, ink: '#fff' })}${plated(['admission-tickets', 'money-bag'], 580, 340, 170)}`,
    ),
  'user/invitation/hero': () =>
    svg(
      750,
      620,
      BRAND,
      `<rect width="750" height="620" fill="url(#ground)"/>${words('邀请好友|一起来酥禾仓进货', { x: 375, y: 220, size: 72, ink: '#fff', anchor: 'middle' })}${plated(['wrapped-gift', 'bread', 'shortcake'], 375, 500, 190)}`,
    ),
  'user/invitation/poster-template': invitationPoster,
}

/**
 * Keyed by the file's name alone, so an icon is found in whatever folder it lies. Several names
 * may share one icon.
 */
const plainIcons: Record<string, string> = {
  'agency-operation': 'bar-chart',
  'agency-operation-services': 'bar-chart',
  'application-library': 'card-index-dividers',
  'carefully-selected': 'glowing-star',
  circle: 'camera-with-flash',
  'comprehensive-services': 'toolbox',
  'custom-packaging': 'package',
  'device-services': 'wrench',
  douyin: 'musical-notes',
  'goods-hunting': 'magnifying-glass-tilted-left',
  'job-hunting': 'briefcase',
  market: 'shopping-bags',
  'operation-tips': 'light-bulb',
  'publish-requirement': 'megaphone',
  recipe: 'open-book',
  recruit: 'cook',
  resource: 'handshake',
  'resource-plaza': 'handshake',
  'store-operation-well': 'convenience-store',
  'super-friday': 'party-popper',
  'value-pick': 'thumbs-up',
  'wechat-channels': 'video-camera',
  xiaohongshu: 'memo',
}

/**
 * Keyed by the name without its "category-" or "activity-" prefix; the prefix decides the layout,
 * not the motif.
 */
const categories: Record<string, [icon: string, tone: Tone]> = {
  flour: ['sheaf-of-rice', 'wheat'],
  butter: ['butter', 'lemon'],
  dairy: ['glass-of-milk', 'sky'],
  sugar: ['candy', 'rose'],
  cream: ['soft-ice-cream', 'sky'],
  chocolate: ['chocolate-bar', 'cocoa'],
  nut: ['chestnut', 'sage'],
  'dried-fruit': ['grapes', 'berry'],
  mold: ['wrapped-gift', 'mint'],
}

/** The app's own pictures, which its build would upload: drawn by their names, whatever hash these carry. */
export function drawAppImage(key: string): string | undefined {
  // The path is matched as short as possible, so a hash of eight characters and the extension fall
  // away: "buyer/assets/v1/pages/home/select-goods.Ab12Cd34.png" gives "home/select-goods". When
  // nothing matches, the empty array leaves `path` undefined.
  const [, path] = /^buyer\/(?:assets|content|mock)\/(?:v1\/)?(?:pages\/)?(.+?)(?:\.[\w-]{8})?\.\w+$/.exec(key) ?? []
  if (!path) return undefined
  const file = path.split('/').at(-1) ?? ''
  // "activity-butter" and "category-butter" both find `butter`; a bare "butter" does too. This
  // table comes first, so a name listed here hides an entry of `images` that ends in the same file
  // name.
  const [what, tone] = categories[file.replace(/^(category|activity)-/, '')] ?? []
  // The prefix picks the layout: "activity-butter" is drawn as a product, the other two as an
  // icon.
  if (what && tone) return draw(file.startsWith('activity') ? 'product' : 'icon', tone, [what])
  // Looked up by the whole path, since names such as "bg" or "hero" occur in several folders. The
  // drawing is made only now, when its function is called.
  const own = images[path]
  if (own) return own()
  const name = plainIcons[file]
  // The last resort keeps a page whole: a picture with no entry anywhere shows bread and butter
  // instead of failing to load.
  return name ? plain(name) : draw('product', 'cream', ['bread', 'butter'])
}
