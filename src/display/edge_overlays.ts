import type { BufferGeometry, Mesh } from 'three'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from '../base/geometry/geometry_version.ts'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import { dataOf, type ObjectAttributes } from '../base/model/object_data.ts'
import { oncePerPass } from '../base/model/once_per_pass.ts'
import type { App, Module } from './app.ts'
import type { EdgeLineMaterial } from './core/edge_line_material.ts'
import { largestLineCount, makeEdgeLineObject } from './core/edge_line_table.ts'
import { membershipOf } from './core/family_members.ts'
import type { MergeKind, MergeTraits } from './core/merged/merged_set.ts'
import type { EdgeLineStore } from './edge_lines.ts'
import type { EdgeMaterials } from './edge_materials.ts'
import type { AnalysedEdges } from './merged/analysed_edges.ts'
import type { DisplayServices } from './services.ts'
import type { ViewModes } from './view_modes.ts'

const plainRenderOrder = 12
/** Over the lines around the cut of a section. */
const selectedRenderOrder = 850
/** Lines that are closer to each other on the screen are no lines but a veil. */
const smallestGapPixels = 1
/** The same while the view moves, when nobody looks that closely and each frame counts. */
const smallestMovingGapPixels = 2.5

/** So many selected parts wear one colour, but are merged by those that they go back to: then their merged objects do as a whole. */
const manySelected = 1000

interface EdgeTraits extends MergeTraits {
  readonly content: EdgeLines
  readonly geometry: GeometryVersion
  readonly material: EdgeLineMaterial
  readonly formerMaterial: EdgeLineMaterial | null
  readonly renderOrder: number
  readonly styleRevision: number
  readonly isSelected: boolean
  readonly isCut: boolean
  /** Of the last object that had them: the same answers within one pass. */
  inherited: InheritedFacts
  attributes: ObjectAttributes | undefined
  ownColor: string | undefined
}

/** Decides which objects show their edges, and how. */
export function createEdgeOverlays(
  { session, opened, display }: App,
  { edgeLinesOf, takeLines, makeInTurn, findSelectedEdges, hasEdges }: EdgeLineStore,
  { edgeMaterialFor, forgetColors, restyleEdgeMaterials, disposeEdgeMaterials }: EdgeMaterials,
  { analysedEdges, refreshAnalysisColor }: AnalysedEdges,
  { drawnMode }: ViewModes,
) {
  /** Moves whenever the same object may show other edges than before. */
  let styleRevision = 0

  const mergedEdges: MergeKind<Mesh, EdgeTraits> = {
    capacity: largestLineCount,
    traitsOf,
    merge(parts) {
      const { material, renderOrder } = parts[0]!.traits
      const placed = parts.map(({ traits, matrixWorld }) => ({ lines: traits.content, matrixWorld }))
      const merged = makeEdgeLineObject(placed, material, isLeftOut, { takeLines, makeInTurn })
      merged.drawable.renderOrder = renderOrder
      return merged
    },
    changeMaterial(drawable, { material, renderOrder }) {
      Object.assign(drawable, { material, renderOrder })
      return true
    },
  }

  const isInState = (traits: EdgeTraits, mesh: Mesh, isSelected: boolean) =>
    traits.styleRevision === styleRevision &&
    traits.isSelected === isSelected &&
    traits.isCut === isCut(mesh) &&
    isCurrentVersion(traits.geometry, mesh.geometry)

  const isCut = (mesh: Mesh) => session.display.sectionCutObjects.has(mesh)

  /** The view draws no surfaces: its edges are all there is. */
  const isWireframe = () => drawnMode() === 'wireframe'

  /** On a whole façade the edges of its panels are most of what a frame costs; so is the outline of a fine mesh. */
  const isLeftOut = (gapPixels: number) =>
    gapPixels < (session.display.viewMoving ? smallestMovingGapPixels : smallestGapPixels) && !isWireframe()

  const passNow = () => session.opened.renderPassCache
  const selectedNow = () => session.opened.selectedMembers
  const membership = oncePerPass(passNow, selectedNow, membershipOf)
  const isSelectedMember = (mesh: Mesh) => (passNow() ? membership()(mesh) : selectedNow().has(mesh))

  /** The parts of placed blocks share theirs. */
  const lastTraits = new WeakMap<BufferGeometry, EdgeTraits>()

  function traitsOf(mesh: Mesh, former?: EdgeTraits): EdgeTraits | null {
    const isSelected = isSelectedMember(mesh)
    if (former && isInState(former, mesh, isSelected)) return former
    const inherited = opened.inheritedFactsOf(mesh)
    const { attributes, tavikObjectColorOverride: ownColor } = dataOf(mesh)
    const last = lastTraits.get(mesh.geometry)
    // On the same layers in the same state it has the same lines, in the same material.
    if (
      last?.inherited === inherited &&
      last.attributes === attributes &&
      last.ownColor === ownColor &&
      isInState(last, mesh, isSelected)
    )
      return last
    const ghosted = !isSelected && session.opened.isolationMode === 'ghost'
    if (!isSelected && (ghosted ? !isWireframe() : !showsModelEdges())) return null
    // Selecting an object gives its lines another colour.
    const hasFormerLines =
      former?.styleRevision === styleRevision && isCurrentVersion(former.geometry, mesh.geometry)
    const lines = hasFormerLines ? former.content : edgeLinesOf(mesh)
    if (!lines) return null
    const selected = isSelected && !opened.isEffectivelyLocked(mesh)
    const material = edgeMaterialFor(mesh, { selected, ghosted })
    const isOneOfMany = selected && session.opened.selectedMembers.size > manySelected
    const formerMaterial = isOneOfMany ? edgeMaterialFor(mesh) : null
    const { fineOutline } = lines
    if (
      last?.material === material &&
      last.formerMaterial === formerMaterial &&
      last.content === lines &&
      isInState(last, mesh, isSelected)
    ) {
      return Object.assign(last, { inherited, attributes, ownColor })
    }
    const traits: EdgeTraits = {
      // Each of the fine ones is left out or drawn by itself.
      key: `${material.id} ${fineOutline ? mesh.id : (formerMaterial?.id ?? '')}`,
      content: lines,
      size: fineOutline?.lineCount ?? lines.positions.length / 6,
      geometry: hasFormerLines ? former.geometry : versionOf(mesh.geometry),
      material,
      formerMaterial,
      renderOrder: selected ? selectedRenderOrder : plainRenderOrder,
      styleRevision,
      isSelected,
      isCut: isCut(mesh),
      inherited,
      attributes,
      ownColor,
    }
    if (!fineOutline) lastTraits.set(mesh.geometry, traits)
    return traits
  }

  const showsModelEdges = () => session.shell.displaySettings.modelEdgesEnabled || isWireframe()

  const refreshEdgeOverlays: DisplayServices['refreshEdgeOverlays'] = ({
    scheduleSectionRebuild = true,
    restyle = true,
  } = {}) => {
    if (restyle) {
      styleRevision++
      forgetColors()
      restyleEdgeMaterials()
    }
    findSelectedEdges()
    display.modelChanged()
    if (scheduleSectionRebuild && session.display.sectionPlaneState.enabled) {
      display.scheduleSectionRefresh({ rebuildMaterials: true })
    }
  }

  function refreshEdgeMaterials() {
    refreshAnalysisColor()
    refreshEdgeOverlays({ scheduleSectionRebuild: false })
  }

  function disposeEdgeMaterialCaches() {
    disposeEdgeMaterials()
    refreshEdgeOverlays({ scheduleSectionRebuild: false })
  }

  return {
    hasEdges,
    mergedEdges,
    analysedEdges,
    refreshEdgeOverlays,
    refreshEdgeMaterials,
    disposeEdgeMaterialCaches,
  } satisfies Module
}

export type EdgeOverlays = ReturnType<typeof createEdgeOverlays>
