/*
 * Fixed titles for views and display modes; as complete records, they stop compiling when a view
 * or mode is added without a title.
 */
import type { DisplayMode } from './display_modes.ts'
import type { ViewKey } from './view_keys.ts'

export const viewTitles: Readonly<Record<ViewKey, string>> = {
  top: '顶视图',
  iso: '透视图',
  front: '前视图',
  right: '右视图',
}

export const viewTitlesEn: Readonly<Record<ViewKey, string>> = {
  top: 'Top',
  iso: 'Perspective',
  front: 'Front',
  right: 'Right',
}

export const displayModeTitles: Readonly<Record<DisplayMode, string>> = {
  wireframe: '线框',
  shaded: '着色',
  rendered: '渲染',
  transparent: '半透明',
}
