import type { App, Module } from './app.ts'

/** For features that work on the open model: closes the menu in which they stand, and says so when there is none. */
export function createRequireModel({ session, shell }: App) {
  function requireOpenModel(feature = ''): boolean {
    shell.closeFloatingMenus()
    if (session.opened.currentModel) return true
    shell.showToast(`请先打开3DM模型${feature && `，再使用${feature}`}`)
    return false
  }

  return { requireOpenModel } satisfies Module
}
