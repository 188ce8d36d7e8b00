/** Numbers between 0 and 1, the same with each run. */
export function createRandom(seed: string): () => number {
  let state = 1
  for (const letter of seed) state = (state * 48271 + letter.codePointAt(0)!) % 2147483647
  return () => {
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}
