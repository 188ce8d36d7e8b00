/**
 * Writes times as whole milliseconds and finds the median of a list.
 */
export const ms = (time: number) => `${Math.round(time)} ms`

export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  // Of 3 values both indices are 1; of 4 they are 1 and 2.
  const half = sorted.length / 2
  return (sorted[Math.ceil(half) - 1]! + sorted[Math.floor(half)]!) / 2
}
