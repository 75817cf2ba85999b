/**
 * Large pictures live on the CDN and not in the package. The code names each by a fixed path; here stands the object
 * key it was uploaded under, with a hash of its content before the extension, so that a new picture gets a new address.
 */
type Hashes = Record<string, string>

const stored = (paths: string, keys: string, hashes: Hashes): [path: string, key: string][] =>
  Object.entries(hashes).map(([name, hash]) => [paths + name, keys + name.replace(/(?=\.\w+$)/, `.${hash}`)])

const categoryIcons = (hashes: Hashes) =>
  Object.entries(hashes).flatMap(([category, hash]) =>
    stored('applet/images/home/', `buyer/content/catalog/categories/${category}/`, {
      [`category-${category}.png`]: hash,
    }),
  )

export const assetMap: ReadonlyMap<string, string> = new Map([
  ...stored('/static/pages/', 'buyer/assets/v1/pages/', {
    'assistant/create-team-book/create-team.png': 'b94f2743',
    'assistant/create-team-book/join-team.png': '10308e76',
    'assistant/invite-team-members/avatar.png': '8c0c4e62',
    'assistant/invite-team-members/background.jpg': '772e1100',
    'assistant/invite-team-members/qr-sample.png': '1bde8942',
    'assistant/personal.png': '725730e6',
    'assistant/team.png': 'db2bcf54',
    'home/home-6-limited-offer-banner.png': 'b57c9d3e',
    'home/limited-offer-background.png': 'c95c36f1',
    'recruitment/hero.jpg': '3876079c',
    'user/coupon-center/hero.png': '428a810e',
    'user/invitation/hero.png': 'f996394f',
    'user/invitation/poster-template.png': '9771cbe0',
  }),
  ...stored('applet/images/', 'buyer/assets/v1/pages/', {
    'circle/bg.png': 'bjPaRCIS',
    'circle/hot-search-title.png': '3jNvIvQk',
    'login/bg.jpg': 'ArHK1Z3u',
    'login/logo.png': 'hLQeCZK-',
    'product/list/bg.jpg': 'ZAfqtGfd',
    'product/list/limited-time-promotion.png': 'HI2_JbWy',
    'resource/banner.png': 'HyuDKi8f',
    'supplier/home/bg.jpg': 'EjIsQbEX',
    'user/background.png': 'zojhkMYN',
    'home/activity-title.svg': '_nuyupDr',
    'home/agency-operation-services.png': 'iZFISBVs',
    'home/agency-operation.png': 'czdlAW3V',
    'home/application-library.png': '5MLUk6hq',
    'home/carefully-selected.jpg': 'IyUzYAZ4',
    'home/circle.jpg': 'JN72Fgr8',
    'home/comprehensive-services.png': 'EZUUC77B',
    'home/content-category-banner-1.png': 'bEr_ofch',
    'home/content-list-banner-1.png': 'QT7-B6wk',
    'home/custom-packaging.png': 'z-IRgiul',
    'home/device-services.png': 'gJuiptTu',
    'home/douyin.png': 't4YBCkbu',
    'home/goods-hunting.png': 'UZEF-hkX',
    'home/home-bg-placeholder.png': 'pwKOPt85',
    'home/job-hunting.png': 'qqQZWAWO',
    'home/limited-time-promotion.png': 'gWeIFYxt',
    'home/market.png': 'FtUJw5VB',
    'home/operation-tips.png': 'SeGXZDTK',
    'home/publish-requirement.png': 'TVIOEuaD',
    'home/recipe.jpg': 'Ju28pbzQ',
    'home/recruit.png': '0Z13s2gK',
    'home/resource-plaza.png': 'WADqAPBI',
    'home/resource.jpg': 'pfw17ehW',
    'home/select-goods.png': '_xutF2cA',
    'home/store-operation-well.png': 'bFc31f6O',
    'home/super-friday.jpg': 'Nn2PmZLk',
    'home/value-pick.jpg': '4LyR2PN5',
    'home/wechat-channels.png': 'pWXxo4tm',
    'home/xiaohongshu.png': 'EIN9KZEY',
  }),
  ...categoryIcons({
    butter: 'ybgrkK5X',
    chocolate: 'dJms7UOG',
    cream: '86IsHOjg',
    'dried-fruit': '06PGom3X',
    flour: 'FhRbNY7r',
    mold: '-2PTfqbT',
    nut: 'ff2JKKSj',
    sugar: 'zHZ_scbv',
  }),
  ...stored('/static/pages/product/catalog/mock/', 'buyer/mock/v1/catalog/products/', {
    'activity-chocolate.jpg': '7499aced',
    'activity-dairy.jpg': '7881eddf',
    'activity-flour.jpg': 'df0a45ed',
    'activity-nut.jpg': '7dfd8928',
    'activity-sugar.jpg': 'cc767fb1',
  }),
])
