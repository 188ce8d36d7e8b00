import { Group, type Mesh, type Object3D } from 'three'
import { inSlices } from '../../base/interaction/steps.ts'
import type { DecodedDocument, LoadWarning } from '../../base/model/decoded_document.ts'
import type { DecodedObjectRecord } from '../../base/model/decoded_objects.ts'
import { putTables } from '../../base/model/model_tables.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'
import { fixScreenLabelScales, type LabelMaker } from '../../open_model/labels/label_sprites.ts'
import type { SharedMaterials } from '../core/shared_materials.ts'
import { BlockInstances, type Looks } from './block_instances.ts'
import { areaLightsReady } from './light_objects.ts'
import { DocumentMaterials } from './materials.ts'
import { buildSceneObject, fileAttributesOf } from './scene_objects.ts'

/**
 * Builds a model's root in two steps. Records become scene objects as they arrive, while the worker is still reading. The
 * document's tables come last, and with them every object gets its material, its layer's visibility and its place.
 */
export class SceneBuilder {
  private readonly labels: LabelMaker
  private readonly lookAhead: (mesh: Mesh) => void
  private readonly warnings: LoadWarning[]
  private readonly blocks: BlockInstances
  private readonly records: (DecodedObjectRecord | null)[] = []
  private convertedCount = 0
  private conversion: Promise<void> | null = null
  private readonly objects: Object3D[] = []

  /** `lookAhead` gets each mesh as soon as it is built: the worker is still reading, and the page has time. */
  constructor(labels: LabelMaker, warnings: LoadWarning[], lookAhead: (mesh: Mesh) => void = () => {}) {
    this.lookAhead = lookAhead
    this.labels = labels
    this.warnings = warnings
    this.blocks = new BlockInstances(labels, warnings)
  }

  addRecords(records: readonly DecodedObjectRecord[]) {
    for (const record of records) this.records.push(record)
  }

  /**
   * Converts the waiting records and those that arrive meanwhile. `rest` lets the page work between two slices; when it
   * rejects, the conversion ends.
   */
  convertRecords(rest: () => Promise<void>): Promise<void> {
    // After a failure the promise stays, and whoever asks next learns of it.
    this.conversion ??= inSlices(this.convertAll(), rest).then(() => {
      this.conversion = null
    })
    return this.conversion
  }

  async buildRoot(
    document: DecodedDocument,
    sharedMaterials: SharedMaterials,
    rest: () => Promise<void>,
  ): Promise<Group> {
    this.addRecords(document.objects)
    await this.convertRecords(rest)

    const { blocks, warnings } = this
    const { layers } = document
    const root = new Group()
    // It never moves; else the library would take it for moved at each look, and all objects with it.
    root.matrixAutoUpdate = false
    const materials = new DocumentMaterials(document, sharedMaterials, warnings)
    await inSlices(this.dressObjects(root, { layers, materials }), rest)
    await inSlices(blocks.placeBlocks(root, { layers, materials }), rest)
    await inSlices(this.labels.sendLabels(), rest)
    await Promise.all([materials.picturesArrived(), areaLightsReady()])

    fixScreenLabelScales(root)
    putTables(root, {
      layers,
      views: document.views,
      namedViews: document.namedViews,
      settings: { ...document.settings, renderSettings: document.renderSettings },
      renderEnvironment: document.renderEnvironment,
      decodeStats: document.decodeStats,
      materials: sharedMaterials.list,
      warnings: blocks.withoutUnreachableWarnings(warnings),
    })
    return root
  }

  private *dressObjects(root: Group, { layers, materials }: Looks) {
    for (const object of this.objects) {
      materials.dress(object)
      object.visible = layers[fileAttributesOf(object).layerIndex]?.visible !== false
      if (!this.blocks.keepMember(object)) root.add(object)
      yield
    }
  }

  /** Drops each record from the list before it converts it, so that its memory can go. */
  private *convertAll() {
    while (this.convertedCount < this.records.length) {
      const record = this.records[this.convertedCount]!
      this.records[this.convertedCount++] = null
      yield this.convert(record)
    }
  }

  private convert(record: DecodedObjectRecord) {
    if (record.objectType === 'InstanceDefinition') {
      this.blocks.addDefinition(record)
    } else if (record.objectType === 'InstanceReference') {
      this.blocks.addReference(record)
    } else {
      const object = buildSceneObject(record, this.labels)
      if (object) this.objects.push(object)
      if (object && isPlainMesh(object)) {
        object.geometry.computeBoundingBox()
        this.lookAhead(object)
      }
    }
  }
}
