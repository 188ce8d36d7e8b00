/** How the size of a document changes the way it is decoded. */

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
