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

/** The part of it that objects have in common which stand on the same layers, with the same modes and locks above them. */
export interface InheritedFacts extends Omit<AncestorState, 'owner' | 'instance'> {
  /** The object is a block instance, or stands in one. */
  readonly inBlock: boolean
}

/** What nodes have in common, and what those right below them have, by what these say of themselves. */
interface Kind {
  readonly facts: InheritedFacts
  readonly below: SharedAnswers<number, Kind>
}

const aboveTheModel: AncestorState & InheritedFacts = Object.freeze({
  annotation: false,
  owner: null,
  instance: null,
  inBlock: false,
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
  /** Of what stands right in the model. */
  readonly kinds: Kind
  /** The parent that was asked about last: its other children come next. */
  lastParent: { readonly node: Object3D; readonly kind: Kind } | null
  /** The object that was asked about last, and the answer. */
  lastAsked: Object3D | null
  lastFacts: InheritedFacts
  readonly layerMemos: SharedAnswers<LayerMemoKind, LayerMemo>
  /** Whether one of these layers is locked. Objects of one kind have their list in common. */
  readonly lockedLists: SharedAnswers<readonly number[], boolean>
}

export function createRenderPassCache(model: Object3D): RenderPassCache {
  return {
    model,
    nodes: new Map(),
    kinds: { facts: aboveTheModel, below: new Map() },
    lastParent: null,
    lastAsked: null,
    lastFacts: aboveTheModel,
    layerMemos: new Map(),
    lockedLists: new Map(),
  }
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
  const known = cache && cache.model === model ? cache.nodes : null
  const stateOf = (node: Object3D | null): AncestorState => {
    if (!node || node === model) return aboveTheModel
    let state = known?.get(node)
    if (!state) {
      state = inherit(node, stateOf(node.parent), lockOverrides)
      known?.set(node, state)
    }
    return state
  }
  return stateOf(object)
}

/**
 * The same without the nodes that it names. A model of 20,000 panels has a few dozen answers, and finding the right one takes less
 * time than looking one of so many nodes up.
 */
export function inheritedFactsOf(
  object: Object3D,
  model: Object3D | null,
  lockOverrides: LockOverrides,
  cache: RenderPassCache | null,
): InheritedFacts {
  if (cache && cache.model === model) {
    // Whoever looks at an object mostly asks more than one thing of it.
    if (cache.lastAsked !== object) {
      cache.lastFacts = kindOf(object, cache, lockOverrides).facts
      cache.lastAsked = object
    }
    return cache.lastFacts
  }
  const { owner, instance, ...facts } = ancestorStateOf(object, model, lockOverrides, null)
  return { ...facts, inBlock: instance !== null }
}

function kindOfParent(node: Object3D | null, cache: RenderPassCache, lockOverrides: LockOverrides): Kind {
  if (!node || node === cache.model) return cache.kinds
  if (cache.lastParent?.node !== node) cache.lastParent = { node, kind: kindOf(node, cache, lockOverrides) }
  return cache.lastParent.kind
}

function kindOf(node: Object3D, cache: RenderPassCache, lockOverrides: LockOverrides): Kind {
  if (node === cache.model) return cache.kinds
  const above = kindOfParent(node.parent, cache, lockOverrides)
  const { attributes, annotation, objectType } = dataOf(node)
  const override = lockOverrides.get(node)
  const lock = override === undefined ? Number(isLocked(attributes)) : override ? 2 : 3
  const isAnnotation = annotation !== undefined || isAnnotationType(objectType)
  const marks = 4 * Number(isAnnotation) + 2 * Number(isBlockInstance(node)) + Number(isHidden(attributes))
  const key = 32 * (attributes?.layerIndex ?? -2) + 8 * lock + marks
  let kind = above.below.get(key)
  if (!kind) {
    const { owner, instance, ...facts } = inherit(node, { ...aboveTheModel, ...above.facts }, lockOverrides)
    const inBlock = above.facts.inBlock || instance !== null
    kind = { facts: { ...facts, inBlock }, below: new Map() }
    above.below.set(key, kind)
  }
  return kind
}

/** A layer's answer, computed once per pass for one tree and one set of overrides. */
export function memoisedLayerAnswer<Tree extends object, Overrides extends object>(
  cache: RenderPassCache | null,
  kind: LayerMemoKind,
  tree: Tree,
  overrides: Overrides,
  layerIndex: number,
  compute: (layerIndex: number, tree: Tree, overrides: Overrides) => boolean,
): boolean {
  if (!cache) return compute(layerIndex, tree, overrides)
  let memo = cache.layerMemos.get(kind)
  if (memo?.tree !== tree || memo.overrides !== overrides) {
    memo = { tree, overrides, values: new Map() }
    cache.layerMemos.set(kind, memo)
  }
  let answer = memo.values.get(layerIndex)
  if (answer === undefined) {
    answer = compute(layerIndex, tree, overrides)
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
