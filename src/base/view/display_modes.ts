import type { ViewKey } from './view_keys.ts'

const displayModes = ['wireframe', 'shaded', 'rendered', 'transparent'] as const

export type DisplayMode = (typeof displayModes)[number]

export function normalizeDisplayMode(value: unknown): DisplayMode {
  return displayModes.includes(value as DisplayMode) ? (value as DisplayMode) : 'shaded'
}

/** Nothing hides what lies behind it. */
export const isSeeThrough = (mode: DisplayMode) => mode === 'wireframe' || mode === 'transparent'

export const defaultQuadViewDisplayModes: Readonly<Record<ViewKey, DisplayMode>> = {
  top: 'wireframe',
  iso: 'shaded',
  front: 'wireframe',
  right: 'wireframe',
}

/** For who has just chosen a colour: objects with a render material go on showing that in rendered views. */
export function newColorNote(mode: DisplayMode): string {
  return mode === 'rendered' ? '有材质的物件在渲染模式中仍显示材质，新颜色请在着色模式中查看' : ''
}
