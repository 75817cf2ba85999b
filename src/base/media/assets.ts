/*
 * Turns the picture paths written in code into object keys and, when a picture is to be shown,
 * into addresses. `ASSET_GROUPS` is filled once as the module loads and holds keys or package
 * paths, not finished addresses. The CDN host comes in only when `assetUrl` runs, so a host stored
 * after loading still takes effect.
 */
import { assetMap } from '@/config/assetMap'
import { resolveCdnUrl } from './cdn'

/**
 * A path that the map lacks comes back unchanged, so package files and finished keys can pass
 * through here as well.
 */
export function assetKeyFor(path: string): string {
  return assetMap.get(path) ?? path
}

/** Display address of a picture that the code names by its path. */
export function assetUrl(path: string): string {
  // Group entries are looked up a second time here, and a finished key has to survive that:
  // `home.marketEntry` is already `buyer/assets/v1/pages/home/market.FtUJw5VB.png`, stays so, and
  // only gets the host in front.
  return resolveCdnUrl(assetKeyFor(path))
}

/**
 * The leading `/static/` decides where a picture is loaded from: `resolveCdnUrl` leaves such a
 * path alone, so the entries below without `assetKeyFor` stay files of the package.
 */
const invitation = '/static/pages/user/invitation'
const assistant = '/static/pages/assistant'

/** To be shown through `assetUrl`. */
export const ASSET_GROUPS = {
  home: {
    marketEntry: assetKeyFor('applet/images/home/market.png'),
    limitedOfferTitle: assetKeyFor('applet/images/home/limited-time-promotion.png'),
    limitedOfferBadge: assetKeyFor('applet/images/home/select-goods.png'),
    contentCategoryBanner: assetKeyFor('applet/images/home/content-category-banner-1.png'),
    contentListBanner: assetKeyFor('applet/images/home/content-list-banner-1.png'),
    limitedOfferBackground: assetKeyFor('/static/pages/home/limited-offer-background.png'),
  },
  login: {
    background: assetKeyFor('applet/images/login/bg.jpg'),
    logo: assetKeyFor('applet/images/login/logo.png'),
  },
  product: {
    listBackground: assetKeyFor('applet/images/product/list/bg.jpg'),
    listTitle: assetKeyFor('applet/images/product/list/limited-time-promotion.png'),
  },
  supplier: {
    homeBackground: 'buyer/assets/v1/pages/supplier/home/bg.png',
    logo: '/static/common/placeholders/image.png',
  },
  user: {
    background: assetKeyFor('applet/images/user/background.png'),
    invitationHero: assetKeyFor(`${invitation}/hero.png`),
    invitationPosterTemplate: assetKeyFor(`${invitation}/poster-template.png`),
    invitationEntry: `${invitation}/invite.svg`,
    invitationSaveCircle: `${invitation}/save-circle.svg`,
    invitationSave: `${invitation}/save.svg`,
    invitationWechatCircle: `${invitation}/wechat-circle.svg`,
    invitationWechat: `${invitation}/wechat.svg`,
  },
  assistant: {
    personal: assetKeyFor(`${assistant}/personal.png`),
    team: assetKeyFor(`${assistant}/team.png`),
    createTeam: assetKeyFor(`${assistant}/create-team-book/create-team.png`),
    joinTeam: assetKeyFor(`${assistant}/create-team-book/join-team.png`),
    inviteAvatar: assetKeyFor(`${assistant}/invite-team-members/avatar.png`),
    inviteBackground: assetKeyFor(`${assistant}/invite-team-members/background.jpg`),
    inviteEntry: assetKeyFor(`${assistant}/invite-team-members/qr-sample.png`),
  },
  coupon: {
    centerHero: '/static/pages/user/coupon-center/hero.png',
    ruleArrow: '/static/pages/user/coupon-center/rule-arrow.svg',
    selectorClose: '/static/common/icons/sku-close.svg',
    selectorUnchecked: '/static/common/icons/after-sales-select.svg',
    selectorChecked: '/static/common/icons/after-sales-select-active.svg',
  },
} as const
