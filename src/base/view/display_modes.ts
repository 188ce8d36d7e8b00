import type { ViewKey } from './view_keys.ts'

const displayModes = ['wireframe', 'shaded', 'rendered', 'transparent'] as const

export type DisplayMode = (typeof displayModes)[number]

export function normalizeDisplayMode(value: unknown): DisplayMode {
  return displayModes.includes(value as DisplayMode) ? (value as DisplayMode) : 'shaded'
}

export const defaultQuadViewDisplayModes: Readonly<Record<ViewKey, DisplayMode>> = {
  top: 'wireframe',
  iso: 'shaded',
  front: 'wireframe',
  right: 'wireframe',
}
