/** Puts together what shares a group id, directly or through others. Groups and members keep the order of the list. */
export function groupByIds<Item extends { readonly groupIds: readonly string[] }>(
  items: readonly Item[],
): Item[][] {
  const parents = items.map((_, index) => index)
  const rootOf = (index: number): number => {
    let root = index
    while (parents[root] !== root) root = parents[root]!
    for (let node = index; node !== root; ) {
      const next = parents[node]!
      parents[node] = root
      node = next
    }
    return root
  }
  const firstWithId = new Map<string, number>()
  items.forEach(({ groupIds }, index) => {
    for (const id of groupIds) {
      const first = firstWithId.get(id)
      if (first === undefined) firstWithId.set(id, index)
      else parents[rootOf(index)] = rootOf(first)
    }
  })
  const groups = new Map<number, Item[]>()
  items.forEach((item, index) => {
    const root = rootOf(index)
    const group = groups.get(root)
    if (group) group.push(item)
    else groups.set(root, [item])
  })
  return [...groups.values()]
}
