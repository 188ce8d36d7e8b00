import type { App } from './app.ts'

/** Begins a command of the select menu: closes the menu, and says so when there is no model. */
export function requireModel({ session, shell }: App): boolean {
  shell.closeFloatingMenus()
  if (session.opened.currentModel) return true
  shell.showToast('请先打开3DM模型')
  return false
}
