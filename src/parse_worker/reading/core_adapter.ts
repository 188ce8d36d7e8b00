import type { EnumValueRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import type {
  CoreAnnotation,
  CoreDimensionStyle,
  CoreEnumValue,
  CoreTable,
  CoreWrapper,
  ReadingCore,
} from './core_types.ts'

/** Where the reading core's wrappers need a trick to be read or released. */

/** The core's class of a wrapper, such as "LineCurve" or "DimRadial". */
export function coreClassName(wrapper: object): string {
  return wrapper.constructor.name
}

export function isEnumValue(value: unknown): value is CoreEnumValue {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, 'constructor')
}

const enumRecords = new WeakMap<CoreEnumValue, EnumValueRecord>()

/** One record for each value: it then crosses to the page once per message, not once per object that has it. */
export function enumRecord(value: CoreEnumValue): EnumValueRecord {
  let record = enumRecords.get(value)
  if (!record) {
    record = { name: value.constructor.name, value: value.value }
    enumRecords.set(value, record)
  }
  return record
}

/** The qualified name of an enumeration value, such as "ObjectType_Curve". */
export function enumName(value: CoreEnumValue): string {
  return enumRecord(value).name
}

/** The name without its enumeration, such as "Curve". */
export function shortEnumName(value: CoreEnumValue): string {
  const name = enumName(value)
  return name.slice(name.indexOf('_') + 1)
}

const membersByClass = new WeakMap<object, readonly string[]>()

/** The readable members of a wrapper or plain value, without its operations. */
export function readableMembers(value: object): readonly string[] {
  const prototype = Object.getPrototypeOf(value)
  if (prototype === Object.prototype || prototype === Array.prototype) return Object.keys(value)
  let members = membersByClass.get(prototype)
  if (!members) {
    members = listMembers(value)
    membersByClass.set(prototype, members)
  }
  return members
}

/** Looks at the properties without reading them: a read may fail, or make a wrapper that somebody has to delete. */
function listMembers(value: object): string[] {
  const members: string[] = []
  for (const name in value) {
    let owner = value
    while (!Object.hasOwn(owner, name)) owner = Object.getPrototypeOf(owner)
    if (typeof Object.getOwnPropertyDescriptor(owner, name)!.value !== 'function') members.push(name)
  }
  return members
}

/** Deletes a wrapper unless it has been deleted already; values that aren't wrappers are left alone. */
export function release(value: unknown): void {
  const wrapper = value as Partial<CoreWrapper> | null | undefined
  if (typeof wrapper?.delete === 'function' && !wrapper.isDeleted?.()) wrapper.delete()
}

/** Deletes the wrapper of a table, whose own `delete` removes an entry instead. */
export function releaseTable(core: ReadingCore, table: CoreTable<unknown>): void {
  const anyWrapper = Object.getPrototypeOf(core.File3dm.prototype) as CoreWrapper
  anyWrapper.delete.call(table)
}

/**
 * Runs `work` and then `cleanUp`, also when the work fails. After an abort of the core the clean-up fails too, and the
 * first failure is the one to report.
 */
export function withCleanUp<Result>(work: () => Result, cleanUp: () => void): Result {
  let result: Result
  try {
    result = work()
  } catch (error) {
    try {
      cleanUp()
    } catch {}
    throw error
  }
  cleanUp()
  return result
}

/** Hands a wrapper to `use` and deletes it afterwards. */
export function using<Wrapper extends CoreWrapper | null, Result>(
  wrapper: Wrapper,
  use: (wrapper: Wrapper) => Result,
): Result {
  return withCleanUp(
    () => use(wrapper),
    () => release(wrapper),
  )
}

/** Makes a record of every entry of a table, and deletes the entries and the table. */
export function mapTable<Entry, Result>(
  core: ReadingCore,
  table: CoreTable<Entry>,
  convert: (entry: Entry) => Result,
): Result[] {
  const convertEntry = (_: unknown, index: number) => {
    const entry = table.get(index)!
    return withCleanUp(
      () => convert(entry),
      () => release(entry),
    )
  }
  return withCleanUp(
    () => Array.from({ length: table.count }, convertEntry),
    () => releaseTable(core, table),
  )
}

/** What the core draws for an annotation, as plain values. */
export interface DisplayLines {
  lines: { from: PointTuple; to: PointTuple }[]
  /** It has arcs besides the lines. */
  hasArcs: boolean
}

export function takeDisplayLines(annotation: CoreAnnotation, style: CoreDimensionStyle): DisplayLines {
  const result = annotation.getDisplayLines?.(style)
  if (!result) return { lines: [], hasArcs: false }
  const { lines, arcs, text_rect } = 'lines' in result ? result : { lines: result }
  return withCleanUp(
    () => ({
      lines: Array.from({ length: lines.size() }, (_, index) =>
        using(lines.get(index), ({ from, to }) => ({ from, to })),
      ),
      hasArcs: arcs !== undefined && arcs.size() > 0,
    }),
    () => [lines, arcs, text_rect].forEach(release),
  )
}
