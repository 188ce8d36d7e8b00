/** Web views offer the better source of ids only to pages from a safe address. */
export function randomId(prefix: string): string {
  const { crypto } = globalThis
  return 'randomUUID' in crypto ? crypto.randomUUID() : `${prefix}-${Date.now()}-${Math.random()}`
}
