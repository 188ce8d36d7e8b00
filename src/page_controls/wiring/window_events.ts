import type { App } from '../app.ts'

/** Errors that nobody caught, and what ends when the page goes to the background. */
export function wireWindowEvents({ shell, pageControls, layerTools, navigation, field }: App) {
  window.addEventListener('error', (event) => console.error(event.error ?? event.message))
  window.addEventListener('unhandledrejection', ({ reason }) => {
    console.error(reason)
    shell.showToast(`加载异常：${reason?.message || '未知错误'}`, 6500)
  })
  // The browser asks; the page only says whether there is a reason.
  window.addEventListener('beforeunload', (event) => {
    if (!shell.unsavedWork()) return
    event.preventDefault()
    // What web views before version 119 look at.
    event.returnValue = true
  })
  window.addEventListener('resize', () => layerTools.syncLayerListScrollbar())
  document.addEventListener('visibilitychange', () => {
    field.keepUnsavedWhileHidden(document.hidden)
    if (!document.hidden) return
    navigation.stopAutoOrbit()
    pageControls.cancelSingleTitleLongPress()
  })
}
