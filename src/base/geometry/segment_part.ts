/**
 * The part of a segment, from 0 at its start to 1 at its end, that lies on the positive side of every limit; null when there is
 * none. For each limit: how far start and end lie on its positive side.
 */
export function segmentPartInside(
  limits: Iterable<readonly [atStart: number, atEnd: number]>,
): readonly [from: number, to: number] | null {
  let [from, to] = [0, 1]
  for (const [atStart, atEnd] of limits) {
    if (atStart < 0 && atEnd < 0) return null
    if (atStart < 0) from = Math.max(from, atStart / (atStart - atEnd))
    if (atEnd < 0) to = Math.min(to, atStart / (atStart - atEnd))
  }
  return from <= to ? [from, to] : null
}
