/*
 * Copies render settings and the reflection image out of the core's wrappers into plain records.
 * Members are read and operations called through small guards that turn a throw into undefined,
 * null or an empty record, so a failing member costs only itself. Wrappers fetched on the way are
 * deleted once their values are taken, while the document and the render settings passed in are
 * left to the caller.
 */
import type { RenderEnvironmentRecord, RenderSettingsRecord } from '../../base/model/decoded_document.ts'
import type { PlainRecord } from '../../base/model/decoded_objects.ts'
import { extractProperties } from '../attributes/plain_copy.ts'
import type { CoreDocument } from '../reading/core_types.ts'
import { imageUrl } from './textures.ts'

/**
 * Render content varies with the program that wrote the file, and its members may fail to read. Nothing here does: what
 * can't be read is missing from the records.
 */

const renderSettingsMembers = [
  'ambientLight',
  'backgroundColorTop',
  'backgroundColorBottom',
  'useHiddenLights',
  'depthCue',
  'flatShade',
  'renderBackFaces',
  'renderPoints',
  'renderCurves',
  'renderIsoParams',
  'renderMeshEdges',
  'renderAnnotations',
  'useViewportSize',
  'scaleBackgroundToFit',
  'transparentBackground',
  'imageDpi',
  'shadowMapLevel',
  'namedView',
  'snapShot',
  'specificViewport',
] as const

/**
 * These members are objects of their own: each is copied into a plain record, and its wrapper is
 * then deleted.
 */
const nestedRenderSettings = [
  'groundPlane',
  'safeFrame',
  'dithering',
  'skylight',
  'linearWorkflow',
  'renderChannels',
  'sun',
  'renderEnvironments',
  'postEffects',
] as const

type Members = Record<string, unknown>

function safeRenderMember(target: unknown, member: string): unknown {
  try {
    return (target as Members | null | undefined)?.[member]
  } catch {
    return undefined
  }
}

/**
 * The lookup stands inside the try because reading the member can throw as well as calling it.
 * `apply` keeps the target as `this`. Null stands for a missing operation as well as for a failed
 * one.
 */
function safeRenderCall(target: unknown, operation: string, ...parameters: unknown[]): unknown {
  try {
    const call = (target as Members | null | undefined)?.[operation]
    return typeof call === 'function' ? call.apply(target, parameters) : null
  } catch {
    return null
  }
}

/**
 * Takes null and objects without these operations: a missing or failing `isDeleted` gives null,
 * which counts as not deleted, and a missing `delete` does nothing.
 */
export function safeRenderDelete(wrapper: unknown): void {
  if (!safeRenderCall(wrapper, 'isDeleted')) safeRenderCall(wrapper, 'delete')
}

function safeRenderProperties(value: unknown): PlainRecord {
  try {
    return value ? extractProperties(value) : {}
  } catch {
    return {}
  }
}

/** The render settings of the document settings, which builds of the core offer as an operation or as a member. */
export function getNativeRenderSettings(settings: unknown): unknown {
  const member = safeRenderMember(settings, 'renderSettings')
  return (typeof member === 'function' ? safeRenderCall(settings, 'renderSettings') : member) ?? null
}

export function extractRenderSettingsSafe(renderSettings: unknown): RenderSettingsRecord {
  const record: RenderSettingsRecord = {}
  if (!renderSettings) return record
  for (const member of renderSettingsMembers)
    record[member] = safeRenderMember(renderSettings, member) as never
  for (const member of nestedRenderSettings) {
    const nested = safeRenderMember(renderSettings, member)
    record[member] = safeRenderProperties(nested) as never
    safeRenderDelete(nested)
  }
  return record
}

/** The image that the document's reflection environment shows, when it is embedded in the document. */
export function extractRenderEnvironmentSafe(
  document: CoreDocument,
  renderSettings: unknown,
): RenderEnvironmentRecord | null {
  const environments = safeRenderMember(renderSettings, 'renderEnvironments')
  const reflectionId = safeRenderMember(environments, 'reflectionId')
  // The id has to be read before this, as the wrapper is gone afterwards.
  safeRenderDelete(environments)
  if (!reflectionId) return null

  const contents = safeRenderCall(document, 'renderContent')
  try {
    // A count that is missing or no number becomes NaN and then 0, so the loop is skipped and the
    // result is null.
    const count = Number(safeRenderMember(contents, 'count')) || 0
    for (let index = 0; index < count; index++) {
      const content = safeRenderCall(contents, 'get', index)
      const isReflection =
        safeRenderMember(content, 'kind') === 'environment' &&
        safeRenderMember(content, 'id') === reflectionId
      // The name is taken while the content still exists, since finding the texture calls into it.
      const name = isReflection ? textureFileName(content) : ''
      safeRenderDelete(content)
      // Files are listed by the path that textures name too; the files' own records write it differently.
      const paths = name ? safeRenderCall(document, 'embeddedFilePaths') : null
      // The name must equal a listed path exactly, case and slashes included. Without a match the
      // search goes on, as a later entry may have the same id; a listed file that turns out empty
      // ends it.
      if (!Array.isArray(paths) || !paths.includes(name)) continue
      const base64 = safeRenderCall(document, 'getEmbeddedFileAsBase64', name)
      if (!base64 || typeof base64 !== 'string') return null
      return { type: 'renderEnvironment', image: imageUrl(base64), name }
    }
    return null
  } finally {
    // Runs on each way out of the loop, early returns included, and after the entry at hand was
    // deleted.
    safeRenderDelete(contents)
  }
}

function textureFileName(content: unknown): string {
  const texture = safeRenderCall(content, 'findChild', 'texture')
  const fileName = safeRenderMember(texture, 'fileName')
  safeRenderDelete(texture)
  return typeof fileName === 'string' ? fileName.trim() : ''
}
