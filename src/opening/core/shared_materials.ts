import type { Color, Material } from 'three'
import { materialDataOf } from '../../base/model/object_data.ts'

/** What the materials of the loader differ by; each kind has only some of it. */
interface Look extends Material {
  color?: Color
  emissive?: Color
  metalness?: number
  roughness?: number
  transmission?: number
}

/**
 * The materials of one model. What looks the same shares one material, so that their number follows the file's
 * materials and colours, not its objects.
 */
export class SharedMaterials {
  /** In the order first handed out. */
  readonly list: Material[] = []
  private readonly byKey = new Map<string, Material>()

  /** The material itself, or one handed out before that looks the same. Textures are not compared. */
  share<M extends Material>(material: M, { textured = false } = {}): M {
    const { id } = materialDataOf(material)
    const keys = textured ? [] : [lookOf(material)]
    // A mesh without vertex colours is black under a material that has them switched on.
    if (id) keys.unshift(`${id}|${material.vertexColors}`)
    const known = keys.map((key) => this.byKey.get(key)).find(Boolean)
    const shared = known ?? material
    if (!known) this.list.push(material)
    for (const key of keys) if (!this.byKey.has(key)) this.byKey.set(key, shared)
    return shared as M
  }
}

function lookOf(material: Look): string {
  return [
    material.type,
    material.name,
    material.vertexColors,
    material.color?.toArray(),
    material.emissive?.toArray(),
    material.opacity,
    material.transparent,
    material.metalness,
    material.roughness,
    material.transmission,
    materialDataOf(material).tavikDisableLighting,
  ].join('|')
}
