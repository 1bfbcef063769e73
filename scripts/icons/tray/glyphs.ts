/** The glyphs are drawn in a square of this many units, with y growing downwards. */
export const GLYPH_BOX = 44

type Point = readonly [x: number, y: number]
/** Tells whether a point of the square is covered. An edge counts as covered. */
export type Glyph = (point: Point) => boolean

const CENTRE: Point = [22, 22]
const ARCH_STROKE = 5
const ARCH_RADIUS = 10
const CASSETTE_STROKE = 3
const REEL_RADIUS = 6
const HUB_RADIUS = 1.4

// biome-ignore format: one line for each stroke
const ARCH_LEGS_AND_FOOT: [Point, Point][] = [
  [[12, 32], [12, 22]],
  [[32, 32], [32, 22]],
  [[12, 32], [19, 32]],
]
const CASSETTE_BODY = { halfWidth: 18, halfHeight: 12, radius: 5 }
const CASSETTE_WINDOW = { halfWidth: 15, halfHeight: 7, radius: 3 }
const REELS: Point[] = [
  [15, 22],
  [29, 22],
]

const distance = ([ax, ay]: Point, [bx, by]: Point) => Math.hypot(ax - bx, ay - by)

function distToSegment(point: Point, [ax, ay]: Point, [bx, by]: Point): number {
  const [dx, dy] = [bx - ax, by - ay]
  const along = ((point[0] - ax) * dx + (point[1] - ay) * dy) / (dx * dx + dy * dy)
  const t = Math.min(1, Math.max(0, along))
  return distance(point, [ax + t * dx, ay + t * dy])
}

/** The signed distance from a rounded rectangle around the centre; negative inside. */
function sdRoundedBox([x, y]: Point, { halfWidth, halfHeight, radius }: typeof CASSETTE_BODY) {
  const qx = Math.abs(x - CENTRE[0]) - halfWidth + radius
  const qy = Math.abs(y - CENTRE[1]) - halfHeight + radius
  return Math.min(Math.max(qx, qy), 0) + Math.hypot(Math.max(qx, 0), Math.max(qy, 0)) - radius
}

export const archInside: Glyph = (point) => {
  const onStroke = (offset: number) => Math.abs(offset) <= ARCH_STROKE / 2
  return (
    ARCH_LEGS_AND_FOOT.some(([from, to]) => onStroke(distToSegment(point, from, to))) ||
    (point[1] <= CENTRE[1] && onStroke(distance(point, CENTRE) - ARCH_RADIUS))
  )
}

export const cassetteInside: Glyph = (point) => {
  const onOutline = (box: typeof CASSETTE_BODY) =>
    Math.abs(sdRoundedBox(point, box)) <= CASSETTE_STROKE / 2
  const onReel = (centre: Point) => {
    const radius = distance(point, centre)
    return (
      radius <= HUB_RADIUS || (radius >= REEL_RADIUS - CASSETTE_STROKE && radius <= REEL_RADIUS)
    )
  }
  return onOutline(CASSETTE_BODY) || onOutline(CASSETTE_WINDOW) || REELS.some(onReel)
}
