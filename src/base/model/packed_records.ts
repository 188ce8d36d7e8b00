/**
 * A list on its way to another thread. The browser would write the names of all members with every object, which takes it
 * nearly as long as reading the objects from the file; here each name stands once for the whole list.
 */
export interface PackedList<Item> {
  readonly length: number
  /** The list as it is, unless its items are records of their own. */
  readonly items?: readonly Item[]
  /** The values of each member, by its name; undefined where a record has none. */
  readonly members?: readonly (readonly [name: string, values: PackedList<unknown>])[]
}

export function packList<Item>(items: readonly Item[]): PackedList<Item> {
  const { length } = items
  if (!areOwnRecords(items)) return { length, items }
  const names = new Set<string>()
  for (const item of items) for (const name in item) names.add(name)
  const members = Array.from(names, (name) => [name, packList(items.map((item) => item[name]))] as const)
  return { length, members }
}

export function unpackList<Item>({ length, items, members = [] }: PackedList<Item>): readonly Item[] {
  if (items) return items
  const columns = members.map(([name, values]) => ({ name, values: unpackList(values) }))
  return Array.from({ length }, (_, at) => {
    const record: Record<string, unknown> = {}
    for (const { name, values } of columns) if (values[at] !== undefined) record[name] = values[at]
    return record as Item
  })
}

/** A record that several items share stays one: it is sent once, and kept once. */
function areOwnRecords<Item>(items: readonly Item[]): items is readonly (Item & Record<string, unknown>)[] {
  const known = new Set<unknown>()
  for (const item of items) {
    if (!item || Object.getPrototypeOf(item) !== Object.prototype || known.has(item)) return false
    known.add(item)
  }
  return known.size > 0
}
