import { Group } from 'three'
import type { DecodedDocument, DecodedObjectRecord, LoadWarning } from '../../parse_worker/records.ts'
import type { SharedMaterials } from '../core/shared_materials.ts'
import { BlockInstances } from './block_instances.ts'
import { fixScreenLabelScales, type LabelMaker } from './label_sprites.ts'
import { areaLightsReady } from './light_objects.ts'
import { DocumentMaterials } from './materials.ts'
import { buildSceneObject } from './scene_objects.ts'

/** What a build shares with its loader. */
export interface SceneBuildParts {
  materials: SharedMaterials
  labels: LabelMaker
  /** Receives the warnings of the build. */
  warnings: LoadWarning[]
  /** Asked between objects; a promise means that the page first wants to draw and answer touches. */
  pause: () => Promise<void> | undefined
}

/**
 * Turns a decoded document into the model's root. The document's list of objects is emptied on the way, so that each
 * record can go as soon as its object exists.
 */
export async function buildGeometry(document: DecodedDocument, parts: SceneBuildParts): Promise<Group> {
  const { labels, warnings, pause } = parts
  labels.forgetTextures()
  const root = new Group()
  Object.assign(root.userData, documentTables(document))
  const materials = new DocumentMaterials(document, parts.materials, warnings)
  const blocks = new BlockInstances(document, labels, warnings)

  const records: (DecodedObjectRecord | null)[] = document.objects
  for (let index = 0; index < records.length; index++) {
    const record = records[index]!
    records[index] = null
    if (record.objectType === 'InstanceDefinition') continue
    if (record.objectType === 'InstanceReference') {
      blocks.addReference(record)
      continue
    }
    const object = buildSceneObject(record, materials, labels)
    if (!object) continue
    object.visible = document.layers[record.attributes.layerIndex]?.visible !== false
    if (!blocks.keepMember(object)) root.add(object)
    const pausing = pause()
    if (pausing) await pausing
  }
  for (const reference of blocks.topLevelReferences) {
    root.add(blocks.buildInstance(reference))
    await pause()
  }
  await Promise.all([materials.picturesArrived(), areaLightsReady()])

  fixScreenLabelScales(root)
  Object.assign(root.userData, {
    materials: parts.materials.list,
    warnings: blocks.withoutUnreachableWarnings(warnings),
    ...blocks.counts,
  })
  return root
}

function documentTables(document: DecodedDocument) {
  return {
    objectType: 'File3dm',
    layers: document.layers,
    groups: document.groups,
    views: document.views ?? [],
    namedViews: document.namedViews ?? [],
    settings: { ...document.settings, renderSettings: document.renderSettings },
    renderEnvironment: document.renderEnvironment ?? null,
    decodeStats: document.decodeStats ?? {},
    materials: null,
  }
}
