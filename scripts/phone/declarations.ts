// Everything that the app asks a phone for beyond its own window. The phones' projects are made from these tables, and a
// test compares them with what the code uses.

interface Right {
  usedBy: string
  android?: string[]
  /** part of the phone that the right stands for; a phone without it may still install the app */
  androidFeature?: string
  ios?: string[]
  /** what iOS shows the buyer when it asks */
  reason?: string
}

export const rights: Right[] = [
  {
    usedBy: 'every request, and the notice when the network is gone',
    android: ['INTERNET', 'ACCESS_NETWORK_STATE'],
  },
  {
    usedBy: 'photos for claims, reviews and licences; the code that invites into a ledger',
    android: ['CAMERA'],
    androidFeature: 'android.hardware.camera',
    ios: ['NSCameraUsageDescription'],
    reason: '用于拍摄售后凭证、评价和资质照片，以及扫描二维码',
  },
  {
    usedBy: 'the same from the album; Android hands over the chosen pictures without a right',
    ios: ['NSPhotoLibraryUsageDescription'],
    reason: '用于选择要上传或发送的图片',
  },
  {
    usedBy: 'keeping the invitation poster',
    ios: ['NSPhotoLibraryAddUsageDescription'],
    reason: '用于将图片保存到相册',
  },
  {
    usedBy: 'the place of a delivery, and what is sold there',
    android: ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION'],
    androidFeature: 'android.hardware.location.gps',
    ios: ['NSLocationWhenInUseUsageDescription', 'NSLocationAlwaysAndWhenInUseUsageDescription'],
    reason: '用于填写收货地址，并显示所在地区可以购买的商品',
  },
]

/** Rights that the plugins' Android sources name for what this app never does with them. Declared, they would be asked for. */
export const unusedRights = [
  {
    plugin: '@capacitor/file-transfer',
    reason: 'on Android the app downloads and sends with its own plugin',
    names: ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'],
  },
  {
    plugin: '@capacitor/filesystem',
    reason: 'on Android the app writes into its own folders alone, and the buyer hands out others one by one',
    names: ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'],
  },
  {
    plugin: '@capacitor/camera',
    reason: 'photos from the camera are not kept in the album; declared, these would be asked for before any picture',
    names: ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'],
  },
  {
    plugin: '@capacitor-community/media',
    reason: "pictures go into an album of the app's own; only its gallery mode reads others",
    names: ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE', 'READ_MEDIA_IMAGES', 'READ_MEDIA_VIDEO'],
  },
]

/** Phones tell an app about others only when it names them here. */
export const otherApps = [
  { usedBy: 'the Alipay cashier', androidPackage: 'com.eg.android.AlipayGphone', iosSchemes: ['alipays'] },
  {
    usedBy: 'the WeChat cashier',
    androidPackage: 'com.tencent.mm',
    iosSchemes: ['weixin', 'weixinULAPI', 'weixinURLParamsAPI'],
  },
]

/** "kelvpay://router/" brings the buyer back from the cashier. */
export const returnAddress = { scheme: 'kelvpay', host: 'router' }

/** Functions of iOS that want a reason from Apple's list: CA92.1 and C617.1 are for the app's own settings and files. */
export const guardedFunctions = [
  { usedBy: 'everything that the app keeps', kind: 'NSPrivacyAccessedAPICategoryUserDefaults', reasons: ['CA92.1'] },
  { usedBy: 'opening documents', kind: 'NSPrivacyAccessedAPICategoryFileTimestamp', reasons: ['C617.1'] },
]

/** What the platform learns of a buyer, and what for, in the words of Apple's privacy manifest. */
export const collectedData = [
  {
    usedBy: 'login, addresses, invoices',
    kinds: ['Name', 'PhoneNumber', 'EmailAddress', 'PhysicalAddress'],
    purposes: ['AppFunctionality'],
  },
  {
    usedBy: 'login and orders; analytics, with consent, names both',
    kinds: ['UserID', 'PurchaseHistory'],
    purposes: ['AppFunctionality', 'Analytics'],
  },
  { usedBy: 'ledger, invoices', kinds: ['OtherFinancialInfo'], purposes: ['AppFunctionality'] },
  {
    usedBy: 'claims, reviews, chat',
    kinds: ['PhotosorVideos', 'CustomerSupport', 'OtherUserContent'],
    purposes: ['AppFunctionality'],
  },
  { usedBy: 'the place of a delivery', kinds: ['PreciseLocation'], purposes: ['AppFunctionality'] },
  { usedBy: 'analytics, with consent', kinds: ['ProductInteraction', 'SearchHistory'], purposes: ['Analytics'] },
]
