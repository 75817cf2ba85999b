export interface AppConfig {
  name: string
  description: string
  entryPage: string
  background: string
  /** ms. The chat alone opens sockets, and its client gives up sooner by itself. */
  timeouts: Record<'request' | 'socket' | 'upload' | 'download', number>
}

export const appConfig: AppConfig = {
  name: '酥禾仓',
  description: '酥禾仓销售平台 - 买家客户端',
  entryPage: 'pages/home/index',
  background: '#F8F8F8',
  timeouts: { request: 60_000, socket: 60_000, upload: 60_000, download: 60_000 },
}
