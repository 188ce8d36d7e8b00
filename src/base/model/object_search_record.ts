import type { Box3, Object3D, Vector3 } from 'three'

/** What search, filters, bounds and framing know about a renderable that is no annotation. */
export interface ObjectSearchRecord {
  readonly object: Object3D
  /** Its own name, else the label of its type. */
  readonly name: string
  readonly layerName: string
  readonly type: string
  /** Name, layer path and attribute texts, in lower case. */
  baseCorpus: string
  /** What the panel-number search knows of the object's component, in lower case. */
  componentText: string
  /** All that the object can be found by. */
  readonly corpus: string
  /** World box. It may be that of others, too: who changes it puts another one in its place. */
  box: Readonly<Box3>
  readonly center: Vector3
}
