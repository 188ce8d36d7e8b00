import type { Light, Mesh, Object3D } from 'three'
import { lightCopyOf } from './light_copy.ts'

export interface CloneTreeOptions {
  /** Children that are left out with all that lies below them. */
  excludeChild?: (child: Object3D) => boolean
}

/** Copies an object with everything below it. Geometries and materials are shared, and so are the records in `userData`. */
export function cloneTree<T extends Object3D>(source: T, options: CloneTreeOptions = {}): T {
  const { excludeChild } = options
  const copy = cloneNode(source)
  for (const child of source.children) {
    if (excludeChild?.(child)) continue
    const childCopy = cloneTree(child, options)
    // The library would also tell both of it, which nobody listens to.
    childCopy.parent = copy
    copy.children.push(childCopy)
    if (isTargetOf(source, child)) Object.assign(copy, { target: childCopy })
  }
  return copy
}

/** For every object of a tree and what was copied from it, from the top. */
export function forEachCopied(
  source: Object3D,
  copy: Object3D,
  visit: (original: Object3D, copied: Object3D) => void,
) {
  visit(source, copy)
  source.children.forEach((child, index) => {
    forEachCopied(child, copy.children[index]!, visit)
  })
}

/** The library sends `userData` through JSON, which ruins everything but plain values: it is taken away meanwhile. */
function cloneNode<T extends Object3D>(source: T): T {
  const light = lightCopyOf(source)
  if (light) return light as T
  const { geometry, material } = source as Object3D as Partial<Mesh>
  // With its parts at hand the constructor makes no default geometry and material first.
  const parts = [geometry, material].filter(Boolean)
  const { userData } = source
  source.userData = {}
  try {
    const copy = new (source.constructor as new (...parts: unknown[]) => T)(...parts).copy(source, false)
    copy.userData = { ...userData }
    return copy
  } finally {
    source.userData = userData
  }
}

/** A light may aim at one of its own children. */
const isTargetOf = (source: Object3D, child: Object3D) =>
  (source as Light).isLight === true && (source as Light & { target?: Object3D }).target === child
