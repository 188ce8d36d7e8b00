import type { Object3D } from 'three'
import { kindFlags } from '../../base/model/object_kinds.ts'

/** How a selected object is drawn. */
export interface HighlightRole {
  /** The object's colour moves toward the selection colour. */
  readonly tint: boolean
  /** Factor on a label's size. */
  readonly scale: number
  readonly depthTest: boolean
  readonly depthWrite: boolean
  readonly renderOrder: number
  /** How strongly a surface glows in the selection colour. */
  readonly emissiveIntensity: number
}

/** Selected lines and texts show through the model; surfaces stay in their place. */
export function selectionHighlightRole(
  object: Object3D,
  { annotation, locked, textured, annotationScale = 1.28 }: HighlightFacts,
): HighlightRole {
  const { isSprite, isMesh, isLine, isPoints } = kindFlags(object)
  const through = { tint: !locked, scale: 1, depthTest: false, depthWrite: false, emissiveIntensity: 0 }
  if (annotation) {
    return isSprite
      ? { ...through, scale: annotationScale, renderOrder: 1200 }
      : { ...through, renderOrder: 1190 }
  }
  if (isLine || isPoints) return { ...through, renderOrder: 21 }
  const plain = !locked && !(isMesh && textured)
  return {
    tint: plain,
    scale: 1,
    depthTest: true,
    depthWrite: true,
    renderOrder: 20,
    emissiveIntensity: isMesh && plain ? 0.08 : 0,
  }
}

interface HighlightFacts {
  readonly annotation: boolean
  readonly locked: boolean
  readonly textured: boolean
  readonly annotationScale?: number
}
