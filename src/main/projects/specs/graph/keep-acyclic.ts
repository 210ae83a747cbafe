import type { SpecEdge } from '#shared/projects/dependency-graph';

type Line = Pick<SpecEdge, 'fromSpecId' | 'toSpecId'>;

/** Knows what comes after each spec, and so whether one more edge would close a circle. */
export function createReach() {
  /** By spec: all that comes after it, with the spec itself. */
  const after = new Map<string, Set<string>>();
  const reach = (id: string): Set<string> => {
    const known = after.get(id) ?? new Set([id]);
    after.set(id, known);
    return known;
  };
  return {
    closesCircle: ({ fromSpecId, toSpecId }: Line): boolean => reach(toSpecId).has(fromSpecId),
    add({ fromSpecId, toSpecId }: Line): void {
      if (reach(fromSpecId).has(toSpecId)) return;
      const gained = [...reach(toSpecId)];
      for (const known of after.values()) {
        if (!known.has(fromSpecId) || known.has(toSpecId)) continue;
        for (const id of gained) known.add(id);
      }
    },
  };
}

/** The edges in their order, without those guesses that would close a circle with the ones before. */
export function keepAcyclic<Edge extends Line>(
  declared: readonly Edge[],
  guessed: readonly Edge[],
): Edge[] {
  const reach = createReach();
  declared.forEach(reach.add);
  const kept = guessed.filter((edge) => {
    if (reach.closesCircle(edge)) return false;
    reach.add(edge);
    return true;
  });
  return [...declared, ...kept];
}
