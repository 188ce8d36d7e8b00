/** This folder's slice of the session state. */
export interface PlaneToolsState {
  /** What the section panel's scopes "selected" and "layer" stand for, taken when the panel opened. */
  sectionScope: { readonly selectedKeys: readonly string[]; readonly layerIndex: number | null }
}

export function createPlaneToolsState(): PlaneToolsState {
  return { sectionScope: { selectedKeys: [], layerIndex: null } }
}
