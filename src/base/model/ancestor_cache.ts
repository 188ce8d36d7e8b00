import type { Object3D } from 'three'
import { dataOf, type ObjectAttributes } from './object_data.ts'
import { isBlockInstance } from './object_kinds.ts'
import { isAnnotationType } from './object_types.ts'

/**
 * What an object takes over from its ancestors below the model root. Every whole-model pass asks these questions for
 * thousands of objects, so the chain of ancestors is walked once and each node on the way keeps its answer.
 */
export interface AncestorState {
  /** The object or an ancestor is a text, dot, leader or dimension. */
  readonly annotation: boolean
  /** The node that stands for the whole annotation. */
  readonly owner: Object3D | null
  /** The outermost block instance around the object, or the object itself. */
  readonly instance: Object3D | null
  /** Index of the nearest layer, -1 for none. */
  readonly layer: number
  /** Distinct layer indices, nearest first. */
  readonly layers: readonly number[]
  /** Neither the object nor an ancestor is hidden by the file's attributes. */
  readonly visible: boolean
  readonly locked: boolean
}

const aboveTheModel: AncestorState = Object.freeze({
  annotation: false,
  owner: null,
  instance: null,
  layer: -1,
  layers: Object.freeze([]),
  visible: true,
  locked: false,
})

/** Locks that the user set or lifted in this session; anything with a map's `get`. */
export interface LockOverrides {
  get(object: Object3D): boolean | undefined
}

export type LayerMemoKind = 'layerVisibility' | 'layerLocks'

interface LayerMemo {
  readonly tree: object
  readonly overrides: object
  readonly values: Map<number, boolean>
}

/** Whoever finds an answer leaves it here for the others. */
export interface SharedAnswers<Question, Answer> {
  get(question: Question): Answer | undefined
  set(question: Question, answer: Answer): unknown
}

/** Lives as long as the outermost pass, and is valid only for the model that it was made for. */
export interface RenderPassCache {
  readonly model: Object3D
  readonly nodes: SharedAnswers<Object3D, AncestorState>
  /** What objects have that say nothing but their layer and their mode, by these and by the state above them. */
  readonly plainStates: SharedAnswers<AncestorState, Map<number, AncestorState>>
  readonly layerMemos: SharedAnswers<LayerMemoKind, LayerMemo>
}

export function createRenderPassCache(model: Object3D): RenderPassCache {
  return { model, nodes: new Map(), plainStates: new Map(), layerMemos: new Map() }
}

/**
 * The object's state below the model root, or below the top of its tree when it stands outside the model. Without a
 * cache the same walk answers, and keeps nothing.
 */
export function ancestorStateOf(
  object: Object3D,
  model: Object3D | null,
  lockOverrides: LockOverrides,
  cache: RenderPassCache | null,
): AncestorState {
  const shared = cache && cache.model === model ? cache : null
  const stateOf = (node: Object3D | null): AncestorState => {
    if (!node || node === model) return aboveTheModel
    if (!shared) return inherit(node, stateOf(node.parent), lockOverrides)
    const known = shared.nodes.get(node)
    if (known) return known
    const above = stateOf(node.parent)
    // Looking one of thousands of panels up would take longer than finding the state that it shares with others.
    if (node.children.length === 0 && isPlain(node)) return plainStateOf(node, above, lockOverrides, shared)
    const state = inherit(node, above, lockOverrides)
    shared.nodes.set(node, state)
    return state
  }
  return stateOf(object)
}

/** It says nothing of itself but its layer and its mode. */
function isPlain(node: Object3D): boolean {
  const { annotation, objectType } = dataOf(node)
  return annotation === undefined && !isAnnotationType(objectType) && !isBlockInstance(node)
}

function plainStateOf(
  node: Object3D,
  above: AncestorState,
  lockOverrides: LockOverrides,
  { plainStates }: RenderPassCache,
): AncestorState {
  let states = plainStates.get(above)
  if (!states) {
    states = new Map()
    plainStates.set(above, states)
  }
  const { attributes } = dataOf(node)
  const layer = attributes?.layerIndex ?? -2
  const override = lockOverrides.get(node)
  const lock = override === undefined ? Number(isLocked(attributes)) : override ? 2 : 3
  const key = layer * 8 + lock * 2 + Number(isHidden(attributes))
  let state = states.get(key)
  if (!state) {
    state = inherit(node, above, lockOverrides)
    states.set(key, state)
  }
  return state
}

/** A layer's answer, computed once per pass for one tree and one set of overrides. */
export function memoisedLayerAnswer(
  cache: RenderPassCache | null,
  kind: LayerMemoKind,
  tree: object,
  overrides: object,
  layerIndex: number,
  compute: () => boolean,
): boolean {
  if (!cache) return compute()
  let memo = cache.layerMemos.get(kind)
  if (memo?.tree !== tree || memo.overrides !== overrides) {
    memo = { tree, overrides, values: new Map() }
    cache.layerMemos.set(kind, memo)
  }
  let answer = memo.values.get(layerIndex)
  if (answer === undefined) {
    answer = compute()
    memo.values.set(layerIndex, answer)
  }
  return answer
}

function inherit(node: Object3D, parent: AncestorState, lockOverrides: LockOverrides): AncestorState {
  const { attributes, annotation, objectType } = dataOf(node)
  const isAnnotation = annotation !== undefined || isAnnotationType(objectType)
  const layer = attributes?.layerIndex ?? null
  return {
    annotation: parent.annotation || isAnnotation,
    owner: annotation ? node : (parent.owner ?? (isAnnotation ? node : null)),
    instance: parent.instance ?? (isBlockInstance(node) ? node : null),
    layer: layer ?? parent.layer,
    layers: layer === null ? parent.layers : withNearest(layer, parent.layers),
    visible: parent.visible && !isHidden(attributes),
    locked: lockOverrides.get(node) ?? (parent.locked || isLocked(attributes)),
  }
}

function withNearest(layer: number, layers: readonly number[]): readonly number[] {
  return layers.length > 0 ? [layer, ...layers.filter((index) => index !== layer)] : [layer]
}

/** Values of an object's `mode`. */
const HIDDEN_MODE = 1
const LOCKED_MODE = 2

const isHidden = (attributes: ObjectAttributes | undefined) =>
  attributes?.visible === false || attributes?.mode?.value === HIDDEN_MODE

const isLocked = (attributes: ObjectAttributes | undefined) => attributes?.mode?.value === LOCKED_MODE
