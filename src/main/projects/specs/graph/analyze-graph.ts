/*
 * Sorts specs by their dependencies and derives the rest of the analysis from that one pass. Edges
 * become links between places; a place enters the order once all its prerequisites are in it, and
 * its depth gives its parallel group and the longest chain. Places that never become ready are
 * searched for circles and put at the end in their own order. The places are changed along the
 * way, so they are built afresh for each call.
 */
import type { ProjectDependencyGraph, SpecEdge } from '#shared/projects/dependency-graph';

type Analysis = Pick<
  ProjectDependencyGraph,
  'cycles' | 'criticalPath' | 'parallelGroups' | 'orderedSpecIds'
>;

interface Place {
  readonly specId: string;
  readonly order: number;
  /** Edges whose beginning is not in the order yet. */
  open: number;
  /**
   * The most edges on a way from a spec without prerequisites to this one; `parent` is the step
   * before it on that way.
   */
  depth: number;
  parent: Place | undefined;
  readonly next: Place[];
}

const MAX_CYCLES = 20;

/** Puts specs into an order in which each comes after what it needs. Their own order decides the rest. */
export function analyzeGraph(
  specs: readonly { readonly id: string; readonly specOrder: number }[],
  edges: readonly Pick<SpecEdge, 'fromSpecId' | 'toSpecId'>[],
): Analysis {
  const places = new Map<string, Place>(
    specs.map(({ id, specOrder }) => [
      id,
      { specId: id, order: specOrder, open: 0, depth: 0, parent: undefined, next: [] },
    ]),
  );
  for (const { fromSpecId, toSpecId } of edges) {
    const to = places.get(toSpecId);
    const from = places.get(fromSpecId);
    // Edges that name a spec outside the list are ignored; counting them would keep their target
    // from ever becoming ready.
    if (!from || !to) continue;
    from.next.push(to);
    to.open++;
  }
  const ordered = inBuildOrder([...places.values()]);
  const taken = new Set(ordered);
  const caught = [...places.values()].filter((place) => !taken.has(place));
  const groups: string[][] = [];
  // Leaves no gaps, since a place of depth 2 has a parent of depth 1 earlier in the order.
  for (const { specId, depth } of ordered) (groups[depth] ??= []).push(specId);
  return {
    cycles: findCycles(caught),
    criticalPath: wayTo(ordered.find(({ depth }) => depth === groups.length - 1)),
    parallelGroups: groups,
    orderedSpecIds: [...ordered, ...caught.sort(byOrder)].map(({ specId }) => specId),
  };
}

const byOrder = (one: Place, other: Place): number => one.order - other.order;

/** Those in a circle, or behind one, are missing. */
function inBuildOrder(places: readonly Place[]): Place[] {
  const ready = places.filter(({ open }) => open === 0).sort(byOrder);
  const ordered: Place[] = [];
  for (let place = ready.shift(); place; place = ready.shift()) {
    ordered.push(place);
    for (const next of place.next) {
      // Depth is settled before the place becomes ready. With a to b, b to c and a to c, c first
      // gets 1 from a, then 2 from b.
      if (place.depth + 1 > next.depth) {
        next.depth = place.depth + 1;
        next.parent = place;
      }
      if (--next.open > 0) continue;
      // Inserts behind places of equal order, which keeps `ready` sorted without sorting it again.
      const behind = ready.findIndex(({ order }) => order > next.order);
      ready.splice(behind < 0 ? ready.length : behind, 0, next);
    }
  }
  return ordered;
}

function wayTo(end: Place | undefined): string[] {
  const way: string[] = [];
  for (let place = end; place; place = place.parent) way.unshift(place.specId);
  return way;
}

/** Each begins and ends with the same spec. */
function findCycles(places: readonly Place[]): string[][] {
  const cycles: string[][] = [];
  const searched = new Set<Place>();
  const way: Place[] = [];
  const search = (place: Place): void => {
    // Meeting a place on the current way closes a circle: on the way a, b, c an edge from c to b
    // gives b, c, b.
    const begin = way.indexOf(place);
    if (begin >= 0) {
      cycles.push([...way.slice(begin), place].map(({ specId }) => specId));
      return;
    }
    // A place is entered once, which bounds the search but means that not every possible circle is
    // listed.
    if (searched.has(place) || cycles.length >= MAX_CYCLES) return;
    searched.add(place);
    way.push(place);
    place.next.forEach(search);
    way.pop();
  };
  places.forEach(search);
  // A closing edge is recorded before the limit is checked, so there may be a few too many.
  return cycles.slice(0, MAX_CYCLES);
}
