import type { SpecEdge } from '#shared/projects/dependency-graph';

/** The edges in their order, without those guesses that would close a circle with the ones before. */
export function keepAcyclic<Edge extends Pick<SpecEdge, 'fromSpecId' | 'toSpecId'>>(
  declared: readonly Edge[],
  guessed: readonly Edge[],
): Edge[] {
  /** By spec: all that comes after it, with the spec itself. */
  const after = new Map<string, Set<string>>();
  const reach = (id: string): Set<string> => {
    const known = after.get(id) ?? new Set([id]);
    after.set(id, known);
    return known;
  };
  const add = ({ fromSpecId, toSpecId }: Edge): void => {
    if (reach(fromSpecId).has(toSpecId)) return;
    const gained = [...reach(toSpecId)];
    for (const known of after.values()) {
      if (!known.has(fromSpecId) || known.has(toSpecId)) continue;
      for (const id of gained) known.add(id);
    }
  };
  declared.forEach(add);
  const kept = guessed.filter((edge) => {
    if (reach(edge.toSpecId).has(edge.fromSpecId)) return false;
    add(edge);
    return true;
  });
  return [...declared, ...kept];
}
