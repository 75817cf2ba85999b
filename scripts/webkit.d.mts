export interface WebKit {
  driver: string
  /** runs a program on a screen that nobody sees */
  screen: string
  browser: string
}
export function findWebKit(): WebKit | undefined
export function provideWebKit(): Promise<boolean>
