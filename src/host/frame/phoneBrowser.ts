import type { PluginListenerHandle } from '@capacitor/core'

/**
 * A web page in the phone's own browser view, which also shows sites that refuse frames. Not yet run on a phone.
 * Resolves to its close.
 */
export async function openPhoneBrowser(url: string, told: { loaded(): void; closed(): void }): Promise<() => void> {
  const { InAppBrowser, DefaultWebViewOptions } = await import('@capacitor/inappbrowser')
  const listeners: PluginListenerHandle[] = []
  const forget = () => listeners.splice(0).forEach((listener) => void listener.remove())
  listeners.push(
    await InAppBrowser.addListener('browserPageLoaded', told.loaded),
    await InAppBrowser.addListener('browserClosed', () => {
      forget()
      told.closed()
    }),
  )
  try {
    await InAppBrowser.openInWebView({
      url,
      options: { ...DefaultWebViewOptions, showURL: true, closeButtonText: '关闭' },
    })
  } catch (failure) {
    forget()
    throw failure
  }
  return () => {
    if (listeners.length === 0) return
    forget()
    void InAppBrowser.close()
  }
}
