/** What the neighbours may call. */
export type SelectionServices = {}
