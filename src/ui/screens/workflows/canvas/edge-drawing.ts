import { GAP, type Layout, type LayoutEdge, type LayoutNode, TRIGGER } from './layout';

/** A part of the drawing, in its own pixels. */
export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface EdgeDrawing {
  readonly id: string;
  readonly edge: LayoutEdge;
  readonly label: string;
  /** Empty where only an insert button stands, without a line of its own. */
  readonly d: string;
  /** Where its label and its insert button stand. */
  readonly controls: Point;
  /** All that belongs to it lies in here. */
  readonly box: Box;
}

interface Line {
  readonly d: string;
  /** Where the controls would stand best, first. */
  readonly places: readonly Point[];
}

const PORT = 40;
const TRIGGER_PORT = 70;
/** So far from a card, between two columns or two cards of one, a line passes the others. */
const BESIDE = 60;
const BELOW = GAP / 2;
/** Lines between the same cards run this far apart, and so do their controls. */
const APART = 120;
/** The outer ones keep this distance to the sides of a narrow card. */
const INSET = 34;
const CORNER = 12;
/** The room that a label and its button take. */
const CONTROLS = { width: 112, height: 28 };

export function drawEdges({ nodes, edges, joins }: Layout): EdgeDrawing[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const nextBelow = followers(nodes);
  const obstacles = nodes.map(boxOf);
  /** How many lines left a card at its bottom so far. */
  const leaving = new Map<string, number>();

  const draw = (edge: LayoutEdge, id: string, lineOf: (ends: Ends) => Line) => {
    const source = byId.get(edge.sourceId);
    const target = byId.get(edge.targetId);
    if (!source || !target) return [];
    const { d, places } = lineOf({ source, target });
    const controls = freePlace(places, obstacles);
    obstacles.push(boxAround(controls));
    return {
      id,
      edge,
      label: edge.kind === 'dependency' ? 'Depends' : (edge.branchLabel ?? ''),
      d,
      controls,
      box: around(boxOf(source), boxOf(target)),
    };
  };

  const lines = edges.flatMap((edge) =>
    draw(edge, [edge.sourceId, edge.targetId, edge.branchId ?? edge.kind].join('>'), (ends) => {
      const { source, target } = ends;
      if (target.x >= source.x + source.width + 50) return across(ends);
      const turn = leaving.get(source.id) ?? 0;
      leaving.set(source.id, turn + 1);
      return down(ends, turn, nextBelow.get(source.id) === target.id);
    }),
  );
  return [...lines, ...joins.flatMap((edge) => draw(edge, `${edge.sourceId}>>`, join))];
}

interface Ends {
  readonly source: LayoutNode;
  readonly target: LayoutNode;
}

/** To a card further right: out of one side and into the other. */
export function across({ source, target }: Ends): Line {
  const sx = source.x + source.width;
  const sy = source.y + (source.id === TRIGGER ? TRIGGER_PORT : PORT);
  const tx = target.x;
  const ty = target.y + PORT;
  const half = (tx - sx) / 2;
  return {
    d: `M ${sx} ${sy} C ${sx + half} ${sy}, ${tx - half} ${ty}, ${tx} ${ty}`,
    places: [{ x: sx + half, y: (sy + ty) / 2 }],
  };
}

/** Out of the bottom and into the top: straight to the next card, and around what is between. */
function down({ source, target }: Ends, turn: number, isNext: boolean): Line {
  const width = Math.min(source.width, target.width);
  const offset = width / 2 + ([0, 1, -1][turn] ?? 1) * apart(width);
  const bottom = source.y + source.height;
  const start = { x: source.x + offset, y: bottom };
  const places = [
    { x: start.x, y: isNext ? (bottom + target.y) / 2 : bottom + BELOW },
    ...besides({ x: source.x + source.width, y: bottom + BELOW }),
  ];
  if (isNext) return { d: roundedLine([start, { x: start.x, y: target.y }]), places };

  const passing =
    target.x < source.x
      ? source.x - BESIDE
      : Math.max(source.x + source.width, target.x + target.width) + BESIDE;
  const end = { x: target.x + target.width / 2 + apart(target.width), y: target.y };
  const d = roundedLine([
    start,
    { x: start.x, y: bottom + BELOW },
    { x: passing, y: bottom + BELOW },
    { x: passing, y: end.y - BELOW },
    { x: end.x, y: end.y - BELOW },
    end,
  ]);
  return { d, places };
}

/** Where the lanes of a step come together again, or the rounds of a loop are over. */
function join({ target: { x, y, width } }: Ends): Line {
  return {
    d: '',
    places: [
      { x: x + width / 2 - apart(width), y: y - BELOW },
      ...besides({ x: x - APART, y: y - BELOW }),
    ],
  };
}

const apart = (width: number) => Math.min(APART, width / 2 - INSET);

/** Next to a card, and on from there. */
const besides = ({ x, y }: Point): Point[] =>
  Array.from({ length: 6 }, (_, row) => ({ x: x + BESIDE, y: y + row * CONTROLS.height }));

/** The card that follows each one in its column. */
function followers(nodes: readonly LayoutNode[]): ReadonlyMap<string, string> {
  const last = new Map<number, string>();
  const next = new Map<string, string>();
  for (const { id, x } of nodes.toSorted((one, other) => one.y - other.y)) {
    const before = last.get(x);
    if (before !== undefined) next.set(before, id);
    last.set(x, id);
  }
  return next;
}

function roundedLine(points: readonly Point[]): string {
  const corners = points.slice(1, -1).map((corner, index) => {
    const [before, after] = [points[index] ?? corner, points[index + 2] ?? corner];
    const from = towards(corner, before);
    const to = towards(corner, after);
    return `L ${from.x} ${from.y} Q ${corner.x} ${corner.y}, ${to.x} ${to.y}`;
  });
  const [first, end] = [points[0], points.at(-1)];
  return [`M ${first?.x} ${first?.y}`, ...corners, `L ${end?.x} ${end?.y}`].join(' ');
}

/** The point on the way to another one at which a corner begins. */
function towards(corner: Point, other: Point): Point {
  const step = (from: number, to: number) =>
    from + Math.sign(to - from) * Math.min(CORNER, Math.abs(to - from) / 2);
  return { x: step(corner.x, other.x), y: step(corner.y, other.y) };
}

function freePlace(places: readonly Point[], obstacles: readonly Box[]): Point {
  const isFree = (place: Point) => {
    const box = boxAround(place);
    return !obstacles.some((other) => overlaps(box, other));
  };
  return places.find(isFree) ?? places[0] ?? { x: 0, y: 0 };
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

export const boxAround = ({ x, y }: Point): Box => ({
  left: x - CONTROLS.width / 2,
  right: x + CONTROLS.width / 2,
  top: y - CONTROLS.height / 2,
  bottom: y + CONTROLS.height / 2,
});

/** Both cards, and the room in which the line passes others. */
const around = (one: Box, other: Box): Box => ({
  left: Math.min(one.left, other.left) - APART,
  top: Math.min(one.top, other.top),
  right: Math.max(one.right, other.right) + APART,
  bottom: Math.max(one.bottom, other.bottom),
});
