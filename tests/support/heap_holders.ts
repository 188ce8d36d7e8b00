/*
 * Finds out why an object is still in the memory of a page. holderOf takes a heap snapshot through
 * the browser's debugging protocol, and wayTo searches it breadth first from the root, noting for
 * each node the edge that reached it. The object is recognised by a property called name with the
 * wanted text, and the noted edges are then followed back to spell out the way.
 */
import type { Page } from 'playwright-core'

interface HeapSnapshot {
  readonly snapshot: {
    readonly meta: {
      readonly node_fields: readonly string[]
      readonly edge_fields: readonly string[]
      readonly edge_types: readonly [readonly string[], ...unknown[]]
    }
  }
  readonly nodes: readonly number[]
  readonly edges: readonly number[]
  readonly strings: readonly string[]
}

/**
 * What keeps an object of this name alive: the way from the page to it. Null when nothing does.
 */
export async function holderOf(page: Page, name: string): Promise<string | null> {
  const inspector = await page.context().newCDPSession(page)
  const chunks: string[] = []
  // Must listen before the snapshot is taken: it arrives as pieces of one JSON text, which can be
  // parsed only when joined.
  inspector.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => void chunks.push(chunk))
  // What an event or a timer of the last frames holds is let go of with the next ones.
  for (let round = 0; round < 3; round++) {
    await page.waitForTimeout(100)
    await inspector.send('HeapProfiler.collectGarbage')
  }
  await inspector.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
  await inspector.detach()
  return wayTo(JSON.parse(chunks.join('')), name)
}

function wayTo({ snapshot, nodes, edges, strings }: HeapSnapshot, name: string): string | null {
  const { node_fields, edge_fields, edge_types } = snapshot.meta
  const nodeSize = node_fields.length
  const edgeSize = edge_fields.length
  const nodeCount = nodes.length / nodeSize
  const [nameAt, edgeCountAt] = [node_fields.indexOf('name'), node_fields.indexOf('edge_count')]
  // The snapshot gives only the number of edges of each node, so the starts are summed up: with
  // three fields an edge, counts of 2, 0 and 1 give 0, 6, 6, 9.
  const firstEdge = new Uint32Array(nodeCount + 1)
  for (let node = 0; node < nodeCount; node++)
    firstEdge[node + 1] = firstEdge[node]! + nodes[node * nodeSize + edgeCountAt]! * edgeSize

  const reachedBy = new Int32Array(nodeCount).fill(-1)
  const parents = new Int32Array(nodeCount).fill(-1)
  const queue = [0]
  const nameOf = (node: number) => strings[nodes[node * nodeSize + nameAt]!]!
  const kindOf = (edge: number) => edge_types[0][edges[edge]!]!
  // For these two kinds the second field is a number itself, not an index into strings.
  const edgeName = (edge: number) =>
    ['element', 'hidden'].includes(kindOf(edge)) ? `[${edges[edge + 1]}]` : strings[edges[edge + 1]!]!

  // The queue grows while it is read. Breadth first means that the way found has the fewest edges.
  for (let at = 0; at < queue.length; at++) {
    const node = queue[at]!
    for (let edge = firstEdge[node]!; edge < firstEdge[node + 1]!; edge += edgeSize) {
      // An edge points at a position in the flat nodes array: with seven fields a node, 21 is node
      // 3.
      const next = edges[edge + 2]! / nodeSize
      // Tested before the check for visited nodes, because a string shared by several objects may
      // have been reached already.
      if (edgeName(edge) === 'name' && nameOf(next) === name) return describe(node)
      if (reachedBy[next] !== -1 || next === 0 || kindOf(edge) === 'weak') continue
      // A weak map holds a value only as long as somebody else holds its key: the edge from the key counts.
      if (edgeName(edge).includes('in WeakMap') && nameOf(node) === 'WeakMap') continue
      // Skips the edge only when coming from the table; the same pair reached from its key is
      // followed.
      if (edgeName(edge).includes('in WeakMap') && edgeName(edge).includes(`(table @`) && isTable(node, edge))
        continue
      reachedBy[next] = edge
      parents[next] = node
      queue.push(next)
    }
  }
  return null

  function isTable(node: number, edge: number): boolean {
    const table = /\(table @(\d+)\)/.exec(edgeName(edge))?.[1]
    return Number(table) === nodes[node * nodeSize + node_fields.indexOf('id')]
  }

  function describe(found: number): string {
    const way: string[] = []
    // Ends at node 0, the root, which is left out of the text.
    for (let node = found; node > 0; node = parents[node]!)
      way.unshift(`${edgeName(reachedBy[node]!)}:${nameOf(node).slice(0, 24)}`)
    return way.join(' › ')
  }
}
