/** How the size of a document changes the way it is decoded. */

/**
 * Opened whole, a document takes more than three times its size in the core's memory, and getting that much memory takes
 * longer than reading piece by piece.
 */
export const CUT_FROM_BYTES = 8 * 1048576

/** Source objects per chunk; a request without a usable number gets 512. */
export function clampChunkSize(requested: number | undefined): number {
  return Math.min(2048, Math.max(64, Math.floor(Number(requested) || 512)))
}

/**
 * Reading objects where they stand is quicker; giving them away one by one keeps the memory lower. Quick wins for
 * documents that are small beside their number of objects.
 */
export function retainsObjects(displayQuality: string, objectCount: number, byteLength: number): boolean {
  if (objectCount >= 50000) return displayQuality === 'performance' && byteLength <= 256 * 1048576
  return objectCount >= 5000 && byteLength <= 32 * 1048576
}
