import { GAP, type Layout, type LayoutEdge, type LayoutNode, TRIGGER } from './layout';

/** A part of the drawing, in its own pixels. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface EdgePath {
  readonly d: string;
  readonly midX: number;
  readonly midY: number;
}

export interface EdgeDrawing extends EdgePath {
  readonly id: string;
  readonly edge: LayoutEdge;
  readonly label: string;
  /** Straight down the gap, when the next card of a column follows: the way the eye goes. */
  readonly stem: string | undefined;
  /** Where its label and its insert button stand. */
  readonly controls: Point;
  readonly box: Box;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

const PORT = 40;
const TRIGGER_PORT = 70;
/** How far a line swings out beside the cards. */
const SWING = 80;
/** The room that a label and its button take. */
const CONTROLS = { width: 112, height: 28 };

/** Leaves its source on the right and enters its target on the left. */
export function edgePath(source: LayoutNode, target: LayoutNode): EdgePath {
  const sx = source.x + source.width;
  const sy = source.y + (source.id === TRIGGER ? TRIGGER_PORT : PORT);
  const tx = target.x;
  const ty = target.y + PORT;
  const [midX, midY] = [(sx + tx) / 2, sy + (ty - sy) / 2];
  if (tx >= sx + 50) {
    const half = (tx - sx) / 2;
    return { d: `M ${sx} ${sy} C ${sx + half} ${sy}, ${tx - half} ${ty}, ${tx} ${ty}`, midX, midY };
  }
  const out = Math.max(sx, tx) + SWING;
  const down = `C ${out} ${sy}, ${out} ${sy + 0.25 * (ty - sy)}, ${out} ${midY}`;
  return { d: `M ${sx} ${sy} ${down} S ${tx - SWING} ${ty}, ${tx} ${ty}`, midX, midY };
}

export function drawEdges({ nodes, edges }: Layout): EdgeDrawing[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const cards = nodes.map(boxOf);
  const taken: Box[] = [];
  const drawings: EdgeDrawing[] = [];
  for (const edge of edges) {
    const source = byId.get(edge.sourceId);
    const target = byId.get(edge.targetId);
    if (!source || !target) continue;
    const path = edgePath(source, target);
    const controls = freePlace(path, source, target, [cards, taken]);
    taken.push(boxAround(controls));
    drawings.push({
      ...path,
      id: [edge.sourceId, edge.targetId, edge.branchId ?? edge.kind].join('>'),
      edge,
      label: edge.kind === 'dependency' ? 'Depends' : (edge.branchLabel ?? ''),
      controls,
      stem: stemOf(source, target),
      box: around(boxOf(source), boxOf(target)),
    });
  }
  return drawings;
}

function stemOf(source: LayoutNode, target: LayoutNode): string | undefined {
  const bottom = source.y + source.height;
  if (source.x !== target.x || target.y !== bottom + GAP) return undefined;
  return `M ${source.x + Math.min(source.width, target.width) / 2} ${bottom} V ${target.y}`;
}

/**
 * The middle of the edge, unless a card or another edge's controls stand there: two empty lanes lead
 * the same way, and a lane can pass a whole column of cards. Then beside the cards, where the line
 * swings out, and on from there.
 */
function freePlace(
  { midX, midY }: EdgePath,
  source: LayoutNode,
  target: LayoutNode,
  obstacles: readonly (readonly Box[])[],
): Point {
  const beside = Math.max(source.x + source.width, target.x) + SWING - 20;
  const places = [{ x: midX, y: midY }];
  for (let row = 0; row < 6; row += 1) {
    places.push({ x: beside, y: midY + row * CONTROLS.height });
  }
  const isFree = (place: Point) => {
    const box = boxAround(place);
    return !obstacles.some((boxes) => boxes.some((other) => overlaps(box, other)));
  };
  return places.find(isFree) ?? { x: midX, y: midY };
}

export const overlaps = (one: Box, other: Box) =>
  one.left < other.right &&
  other.left < one.right &&
  one.top < other.bottom &&
  other.top < one.bottom;

export const boxOf = ({ x, y, width, height }: LayoutNode): Box => ({
  left: x,
  top: y,
  right: x + width,
  bottom: y + height,
});

const boxAround = ({ x, y }: Point): Box => ({
  left: x - CONTROLS.width / 2,
  right: x + CONTROLS.width / 2,
  top: y - CONTROLS.height / 2,
  bottom: y + CONTROLS.height / 2,
});

/** Both cards, and the room in which the line swings out. */
const around = (one: Box, other: Box): Box => ({
  left: Math.min(one.left, other.left) - SWING,
  top: Math.min(one.top, other.top),
  right: Math.max(one.right, other.right) + SWING,
  bottom: Math.max(one.bottom, other.bottom),
});
