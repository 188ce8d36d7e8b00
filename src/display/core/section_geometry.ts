import type { SectionPlaneState } from '../records.ts'

export function initialSectionPlaneState(): SectionPlaneState {
  return {
    enabled: false,
    name: 'SEC_01',
    label: '剖切 01',
    flipped: false,
    customDepth: false,
    depthMillimeters: 0,
    scope: 'all',
    layerIndex: null,
    selectedKeys: [],
    viewportEnabled: true,
    capEnabled: true,
    edgeEnabled: true,
  }
}
