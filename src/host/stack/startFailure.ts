import { h } from 'vue'

/** Whatever comes after the launch screen is there. */
export const endLaunchScreen = (): void => document.querySelector('.host-launch')?.remove()

/** Stands in for a first page that can't be loaded. Part of the first script, since nothing more may arrive. */
export const StartFailure = () =>
  h('button', { class: 'host-start-failure', onClick: () => location.reload() }, '页面加载失败，点击重试')
