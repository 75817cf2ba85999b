/*
 * Holds what an operator would publish in the app and serves it: banners, splash screens,
 * agreements, a notice, the app version and a few web pages. The seed fills the state once, and
 * two controls change it afterwards, one for the version on offer and one for switching splashes.
 * The routes read that state or fixed texts and change nothing.
 */
import { defineFamily, named, newId, picture, raw, type Picture } from '../kit'
import { agreements } from '../seed/agreements'

interface Banner {
  id: string
  bannerImage: string
  /** 1 single, 2 carousel */
  displayForm: 1 | 2
  widthPx: number
  heightPx: number
  /** 1 product, 5 page of the app */
  jumpType: 1 | 5
  /**
   * Filled for jump type 1 and empty for 5; jumpTarget is the other way round.
   */
  spuId: string
  jumpTarget: string
}
interface Splash {
  id: string
  /**
   * The place a splash belongs to. The route returns the first match, so a second splash at the
   * same position would not be shown.
   */
  position: number
  /** 1 always, 2 daily, 3 once */
  frequency: 1 | 2 | 3
  autoplaySeconds: number
  showSkip: 0 | 1
  /**
   * Here jumpTarget also carries the product id when the jump leads to a product; there is no
   * separate field as in a banner.
   */
  images: { imageUrl: string; jumpType: number; jumpTypeName: string; jumpTarget: string }[]
}
interface CmsState {
  version: { versionCode: number; forceUpdate: number; minSupportedVersionCode: number }
  /**
   * Lists by slot code; a code without a list is answered with an empty one.
   */
  banners: Record<string, Banner[]>
  splashes: Splash[]
  /** positions whose splash is switched off */
  hidden: Set<number>
}
declare module '../kit' {
  interface Db {
    cms: CmsState
  }
}

/**
 * Width and height in pixels. The shape's name also goes to picture, so a new shape has to be
 * known there too.
 */
const sizes = { banner: [1029, 360], cell: [516, 516], wide: [516, 248] } as const

/** A banner that leads to a product of the seed data ("spu.single") or to a page of the app. */
function banner(
  shape: keyof typeof sizes,
  look: Omit<Picture, 'shape'>,
  target: string,
  displayForm: 1 | 2 = 1,
): Banner {
  const [widthPx, heightPx] = sizes[shape]
  // The prefix alone decides: "/pages/circle/index" is kept as a path with jump type 5, while
  // "spu.group" is looked up and becomes a product id with type 1. A page path without the prefix
  // would be taken for a seed name.
  const toPage = target.startsWith('/pages/')
  return {
    id: newId(),
    bannerImage: picture({ shape, ...look }),
    displayForm,
    widthPx,
    heightPx,
    jumpType: toPage ? 5 : 1,
    spuId: toPage ? '' : named(target),
    jumpTarget: toPage ? target : '',
  }
}

/**
 * Title and text go into the markup as they are. The web page route therefore runs the requested
 * path through encodeURI first, which turns a "<" into "%3C".
 */
const page = (title: string, text: string) =>
  raw(
    `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><body style="margin:0;padding:48px 24px;font:16px/1.8 'PingFang SC','Noto Sans SC','Noto Sans CJK SC',sans-serif;color:#1d2129;background:#fffaf6"><h1 style="font-size:24px;color:#ff5a24">${title}</h1><p>${text}</p></body></html>`,
    { type: 'text/html; charset=utf-8' },
  )

/**
 * The version name is derived from the code: 10000 reads "1.0.0", and 10100, the default of the
 * version control, reads "1.0.100".
 */
export default defineFamily({
  name: 'cms',
  after: ['catalog'],
  routes: {
    '○ GET apis/basic/buyer/app-version': (_, db) => ({
      ...db.cms.version,
      versionNo: db.cms.version.versionCode === 10_000 ? '1.0.0' : `1.0.${db.cms.version.versionCode - 10_000}`,
      url: 'https://www.sandbox.test/download/suhecang.apk',
      remark: '优化下单体验，修复已知问题',
    }),
    '○ GET apis/cms/buyer/notice/content': () => '冷链商品周五17:00后下单，顺延至周日发出；签收时请当面验收。',
    '○ GET apis/cms/agreements/getByCode'(c) {
      const agreementCode = c.text('agreementCode')
      const found = agreements[agreementCode]
      // An unknown code yields undefined and not an empty agreement.
      return found && { agreementCode, ...found }
    },
    '○ GET apis/cms/buyer/banners/findBySlotCode': (c, db) => db.cms.banners[c.text('slotCode')] ?? [],
    '○ GET apis/cms/buyer/splash-screens/current': ({ query }, db) =>
      db.cms.splashes.find(({ position }) => position === Number(query.position) && !db.cms.hidden.has(position)),
    '○ GET https://www.sandbox.test/download/:file': () =>
      raw('A release would be here.', {
        type: 'application/vnd.android.package-archive',
        headers: { 'content-disposition': 'attachment' },
      }),
    '○ GET https://www.sandbox.test/:path{.*}': ({ params }) =>
      page('酥禾仓烘焙日历', `每周一份门店上新建议。${params.path ? `（${encodeURI(params.path)}）` : ''}`),
  },
  controls: {
    'version.offer { versionCode, forceUpdate }'(args, db) {
      // The lowest supported version stays where the seed put it, so an update is forced through
      // the flag alone. The flag is stored as 0 or 1.
      db.cms.version.versionCode = args.number('versionCode', 10_100)
      db.cms.version.forceUpdate = Number(args.flag('forceUpdate'))
    },
    'splash.set { position, on }'(args, db) {
      // The set lists what is off, so switching on means deleting. The splash itself stays in the
      // state and can come back without seeding again.
      if (args.flag('on')) db.cms.hidden.delete(args.number('position'))
      else db.cms.hidden.add(args.number('position'))
    },
  },
  // Names such as "spu.document" are resolved to ids while this runs, so the catalog's seed has to
  // come first.
  seed(db) {
    // Spread into an image next to its imageUrl, so the three jump fields stay together.
    const step = (jumpType: number, jumpTypeName: string, jumpTarget: string) => ({
      jumpType,
      jumpTypeName,
      jumpTarget,
    })
    // The three banners of home_mid pass 2 and form a carousel; the other slots hold one banner
    // and keep the default of 1. Both splashes are daily. The first shows two images at 3 seconds
    // of autoplay, and the second has a single image that leads to the coupon page.
    db.cms = {
      version: { versionCode: 10_000, forceUpdate: 0, minSupportedVersionCode: 10_000 },
      hidden: new Set(),
      banners: {
        home_mid: [
          banner(
            'banner',
            { icons: ['bread', 'sheaf-of-rice', 'butter'], tone: 'honey', text: '新麦上市|吐司粉满300减20' },
            'spu.document',
            2,
          ),
          banner(
            'banner',
            { icons: ['camera-with-flash', 'cupcake'], tone: 'lilac', text: '烘焙圈|和同行聊聊今天出什么炉' },
            '/pages/circle/index',
            2,
          ),
          banner(
            'banner',
            { icons: ['woman-cook', 'croissant'], tone: 'sky', text: '招烘焙师|免费发布，快速到岗' },
            '/pages/recruitment/mine',
            2,
          ),
        ],
        home_promo_primary: [
          banner(
            'cell',
            { icons: ['soft-ice-cream', 'strawberry', 'glass-of-milk'], tone: 'peach', text: '奶油专场|冷链直达门店' },
            'spu.group',
          ),
        ],
        home_promo_secondary: [
          banner('wide', { icons: ['chocolate-bar'], tone: 'cocoa', text: '可可季|纯脂好巧' }, 'spu.percent'),
        ],
        home_promo_tertiary: [
          banner(
            'wide',
            { icons: ['open-book', 'egg'], tone: 'sage', text: '配方库|免费下载' },
            '/pages/content/category',
          ),
        ],
        content_top: [
          banner(
            'banner',
            { icons: ['open-book', 'shortcake', 'strawberry'], tone: 'mint', text: '本周配方|草莓奶油蛋糕' },
            'spu.group',
          ),
        ],
        coupon_products_top: [
          banner(
            'banner',
            { icons: ['admission-tickets', 'butter'], tone: 'rose', text: '用券更划算|领到的优惠别过期' },
            '/pages/user/coupon-center',
          ),
        ],
      },
      splashes: [
        {
          id: newId(),
          position: 1,
          frequency: 2,
          autoplaySeconds: 3,
          showSkip: 1,
          images: [
            {
              imageUrl: picture({
                shape: 'splash',
                icons: ['birthday-cake', 'strawberry', 'butter'],
                tone: 'peach',
                text: '酥禾仓|烘焙人的原料仓',
              }),
              ...step(0, '无跳转', ''),
            },
            {
              imageUrl: picture({
                shape: 'splash',
                icons: ['moon-cake', 'honey-pot'],
                tone: 'honey',
                text: '中秋备货季|馅料模具一站配齐',
              }),
              ...step(1, '商品详情', named('spu.document')),
            },
          ],
        },
        {
          id: newId(),
          position: 2,
          frequency: 2,
          autoplaySeconds: 5,
          showSkip: 1,
          images: [
            {
              imageUrl: picture({
                shape: 'poster',
                icons: ['admission-tickets', 'wrapped-gift'],
                tone: 'rose',
                text: '新人礼券|领券再下单更省',
              }),
              ...step(5, '应用页面', '/pages/user/coupon-center'),
            },
          ],
        },
      ],
    }
  },
})
