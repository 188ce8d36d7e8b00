/** The core asks for much more than it needs first, then twice for less, and goes without only then. */
const attempts = 3

/**
 * Answers whether the core once went without memory that it needed. It doesn't say so: it aborts, opens no document, or leaves
 * objects out, as if the file were damaged.
 */
export function watchMemory(): () => boolean {
  const { prototype } = WebAssembly.Memory
  const { grow } = prototype
  let refusals = 0
  prototype.grow = function (pages) {
    if (refusals < attempts) refusals++
    const formerPages = grow.call(this, pages)
    if (refusals < attempts) refusals = 0
    return formerPages
  }
  return () => refusals === attempts
}
