import { pickToolNavigationMode } from '../base/interaction/running_tool.ts'
import type { App, Module } from './app.ts'

/** What one finger does to the view while a tool takes points. */
export function createFingerHint({ session }: App) {
  function navigationHintText(): string {
    const { quadViewActive, activeQuadView, singleViewPreset } = session.views
    const view = quadViewActive ? activeQuadView : singleViewPreset
    return pickToolNavigationMode(session.shell.runningTool, view) === 'pan'
      ? '单指拖动平移视窗，双指缩放和平移'
      : '单指拖动旋转视窗，双指缩放和平移'
  }

  return { navigationHintText } satisfies Module
}
