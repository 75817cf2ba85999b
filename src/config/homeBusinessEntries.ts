export interface HomeBusinessEntry {
  key: string
  title: string
  subtitle: string
  icon: string
  action: { type: 'navigate'; route: string }
}

/** In the order of the home page. */
export const homeBusinessEntries: readonly HomeBusinessEntry[] = [
  {
    key: 'market',
    title: '二手交易',
    subtitle: '闲置买卖撮合',
    icon: '/static/pages/home/home-6-menu-market.png',
    action: { type: 'navigate', route: '/pages/market/index' },
  },
  {
    // leads to the material library; the home page lays its icon out by this key
    key: 'recruitment',
    title: '烘焙素材',
    subtitle: '宣传素材分享',
    icon: '/static/pages/home/home-6-menu-recruitment.png',
    action: { type: 'navigate', route: '/pages/content/category' },
  },
  {
    key: 'enablement',
    title: '赋能服务',
    subtitle: '一站服务更高效',
    icon: '/static/pages/home/home-6-menu-enablement.png',
    action: { type: 'navigate', route: '/pages/enablement/index' },
  },
]
