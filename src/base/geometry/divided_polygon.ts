/**
 * Divides a polygon with many holes into pieces that have none. Cuts join every hole to what lies to the left of it, and to
 * what lies to the right:
 *
 *     ┌─────────────────┐
 *     │   ┌──┐   ┌──┐   │
 *     ├───┤  ├───┤  ├───┤
 *     │   └──┘   └──┘   │
 *     └─────────────────┘
 *
 * `flat` holds two coordinates for each corner, those of the outline first; `holes` says at which corner each hole begins.
 * Each piece is a row of corners. Where holes touch or overlap, the pieces may be wrong.
 */
export function dividePolygon(flat: readonly number[], holes: readonly number[]): number[][] {
  const polygon = new CutPolygon(flat)
  const [outline, ...rings] = [0, ...holes].map((start, ring) =>
    polygon.addRing(start, holes[ring] ?? flat.length / 2, ring === 0),
  )
  polygon.addSides(outline!.left)

  // From left to right: what lies to the left of a hole must be joined already.
  rings.sort((a, b) => polygon.x(a.left) - polygon.x(b.left) || polygon.y(a.left) - polygon.y(b.left))
  const isJoinedOnBothSides = new Set<number>()
  for (const { left } of rings) {
    const target = polygon.findToTheLeft(left)
    polygon.addSides(left)
    if (target === null) continue
    polygon.cut(target, left)
    isJoinedOnBothSides.add(polygon.ringOf[target]!)
  }
  polygon.turnRound()
  for (const { right } of rings) {
    if (isJoinedOnBothSides.has(polygon.ringOf[right]!)) continue
    const target = polygon.findToTheLeft(right)
    if (target !== null) polygon.cut(target, right)
  }
  return polygon.pieces()
}

/** The nodes at both ends of a ring. */
interface RingEnds {
  left: number
  right: number
}

/**
 * Rings of nodes with the inside of the polygon on their left. Where a cut ends, two nodes stand on one corner. What lies
 * beside a node is found in bands of equal height.
 */
class CutPolygon {
  /** Of each node; that of a ring is the corner it began with. */
  readonly ringOf: number[] = []
  private readonly cornerOf: number[] = []
  private next: number[] = []
  private previous: number[] = []
  /** Nodes whose side, the way to the next node, crosses the band, or did so before a cut. */
  private bands: number[][] = []
  private readonly bandCount: number
  private readonly bandsPerUnit: number
  private readonly bottom: number
  /** −1 when the polygon is seen from behind. */
  private facing = 1

  constructor(private readonly flat: readonly number[]) {
    let bottom = Number.POSITIVE_INFINITY
    let top = Number.NEGATIVE_INFINITY
    for (let at = 1; at < flat.length; at += 2) {
      bottom = Math.min(bottom, flat[at]!)
      top = Math.max(top, flat[at]!)
    }
    this.bottom = bottom
    this.bandCount = Math.ceil(Math.sqrt(flat.length))
    this.bandsPerUnit = this.bandCount / (top - bottom || 1)
    this.emptyBands()
  }

  x(node: number): number {
    return this.flat[this.cornerOf[node]! * 2]! * this.facing
  }

  y(node: number): number {
    return this.flat[this.cornerOf[node]! * 2 + 1]!
  }

  addRing(start: number, end: number, isOutline: boolean): RingEnds {
    const isTurned = ringArea(this.flat, start, end) > 0 !== isOutline
    const first = this.cornerOf.length
    let [left, right] = [first, first]
    for (let at = 0; at < end - start; at++) {
      const node = this.addNode(isTurned ? end - 1 - at : start + at, start)
      if (at > 0) this.connect(node - 1, node)
      const [x, y] = [this.x(node), this.y(node)]
      if (x < this.x(left) || (x === this.x(left) && y < this.y(left))) left = node
      if (x > this.x(right) || (x === this.x(right) && y < this.y(right))) right = node
    }
    this.connect(this.cornerOf.length - 1, first)
    return { left, right }
  }

  private addNode(corner: number, ring: number): number {
    this.ringOf.push(ring)
    return this.cornerOf.push(corner) - 1
  }

  private connect(from: number, to: number) {
    this.next[from] = to
    this.previous[to] = from
  }

  private emptyBands() {
    this.bands = Array.from({ length: this.bandCount + 1 }, () => [])
  }

  private bandAt(height: number): number {
    return Math.floor((height - this.bottom) * this.bandsPerUnit)
  }

  private addSide(node: number) {
    const from = this.bandAt(this.y(node))
    const to = this.bandAt(this.y(this.next[node]!))
    for (let band = Math.min(from, to); band <= Math.max(from, to); band++) this.bands[band]!.push(node)
  }

  /** Lets the sides of a ring be found. */
  addSides(ring: number) {
    let node = ring
    do {
      this.addSide(node)
      node = this.next[node]!
    } while (node !== ring)
  }

  /** Joins two rings, or makes two of one. */
  cut(from: number, to: number) {
    const [after, before] = [this.next[from]!, this.previous[to]!]
    const fromAgain = this.addNode(this.cornerOf[from]!, this.ringOf[from]!)
    const toAgain = this.addNode(this.cornerOf[to]!, this.ringOf[to]!)
    this.connect(from, to)
    this.connect(before, toAgain)
    this.connect(toAgain, fromAgain)
    this.connect(fromAgain, after)
    for (const node of [from, toAgain, fromAgain]) this.addSide(node)
  }

  /** From behind, right is left, and the rings run the other way. */
  turnRound() {
    this.facing = -this.facing
    const { next } = this
    this.next = this.previous
    this.previous = next
    this.emptyBands()
    for (const node of this.cornerOf.keys()) this.addSide(node)
  }

  pieces(): number[][] {
    const isTaken = new Uint8Array(this.cornerOf.length)
    const pieces: number[][] = []
    for (const start of this.cornerOf.keys()) {
      const piece: number[] = []
      for (let node = start; !isTaken[node]; node = this.next[node]!) {
        isTaken[node] = 1
        piece.push(this.cornerOf[node]!)
      }
      if (piece.length > 0) pieces.push(piece)
    }
    return pieces
  }

  /** A node that a cut can lead to without crossing a side; null when nothing lies to the left of the given one. */
  findToTheLeft(start: number): number | null {
    const [x, y] = [this.x(start), this.y(start)]
    // The nearest side ...
    let end: number | null = null
    let hit = Number.NEGATIVE_INFINITY
    for (const node of this.bands[this.bandAt(y)]!) {
      const to = this.next[node]!
      const [nodeY, toY] = [this.y(node), this.y(to)]
      if (nodeY < y || toY > y || nodeY === toY || node === start || to === start) continue
      const [nodeX, toX] = [this.x(node), this.x(to)]
      const sideX = nodeX + ((y - nodeY) * (toX - nodeX)) / (toY - nodeY)
      if (sideX > x || sideX <= hit) continue
      hit = sideX
      end = nodeX < toX ? node : to
    }
    if (end === null) return null

    // ... may have its end in the shadow of other corners. Then the one nearest to the start's height is in sight.
    const [endX, endY] = [this.x(end), this.y(end)]
    const triangle: Triangle = y < endY ? [x, y, endX, endY, hit, y] : [hit, y, endX, endY, x, y]
    let target = end
    let slope = Number.POSITIVE_INFINITY
    const highest = this.bandAt(Math.max(y, endY))
    for (let band = this.bandAt(Math.min(y, endY)); band <= highest; band++) {
      for (const node of this.bands[band]!) {
        const [nodeX, nodeY] = [this.x(node), this.y(node)]
        if (nodeX < endX || nodeX >= x || !isInside(triangle, nodeX, nodeY)) continue
        const nodeSlope = Math.abs(y - nodeY) / (x - nodeX)
        if (nodeSlope > slope || !this.opensTowards(node, start)) continue
        const targetX = this.x(target)
        const isNearer = nodeX > targetX || (nodeX === targetX && this.embraces(target, node))
        if (nodeSlope === slope && !isNearer) continue
        target = node
        slope = nodeSlope
      }
    }
    return target
  }

  /** Positive when the way over three nodes turns left. */
  private turn(a: number, b: number, c: number): number {
    const [x, y] = [this.x(b), this.y(b)]
    return (x - this.x(a)) * (this.y(c) - y) - (y - this.y(a)) * (this.x(c) - x)
  }

  /** Whether another node lies on the inner side of this one. */
  private opensTowards(node: number, other: number): boolean {
    const [before, after] = [this.previous[node]!, this.next[node]!]
    return this.turn(before, node, after) > 0
      ? this.turn(node, other, after) <= 0 && this.turn(node, before, other) <= 0
      : this.turn(node, other, before) > 0 || this.turn(node, after, other) > 0
  }

  /** Of two nodes on one corner: whether the second lies within the inner side of the first. */
  private embraces(node: number, other: number): boolean {
    return (
      this.turn(this.previous[node]!, node, this.previous[other]!) > 0 &&
      this.turn(this.next[other]!, node, this.next[node]!) > 0
    )
  }
}

type Triangle = readonly [ax: number, ay: number, bx: number, by: number, cx: number, cy: number]

function isInside([ax, ay, bx, by, cx, cy]: Triangle, x: number, y: number): boolean {
  return (
    (cx - x) * (ay - y) >= (ax - x) * (cy - y) &&
    (ax - x) * (by - y) >= (bx - x) * (ay - y) &&
    (bx - x) * (cy - y) >= (cx - x) * (by - y)
  )
}

/** Twice the area inside of a ring of corners; negative when they go round it clockwise. */
export function ringArea(flat: readonly number[], start: number, end: number): number {
  const [x, y] = [flat[start * 2]!, flat[start * 2 + 1]!]
  let area = 0
  for (let corner = start, before = end - 1; corner < end; before = corner++) {
    area +=
      (flat[before * 2]! - x) * (flat[corner * 2 + 1]! - y) -
      (flat[corner * 2]! - x) * (flat[before * 2 + 1]! - y)
  }
  return area
}
