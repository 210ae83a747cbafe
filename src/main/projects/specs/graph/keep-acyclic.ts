/** An edge between two specs, from the one that has to be done first. */
export interface GraphLine {
  readonly fromSpecId: string;
  readonly toSpecId: string;
}

/** The edges in their order, without those guesses that would close a circle with the ones before. */
export function keepAcyclic<Line extends GraphLine>(
  declared: readonly Line[],
  guessed: readonly Line[],
): Line[] {
  /** By spec: all that comes after it, with the spec itself. */
  const after = new Map<string, Set<string>>();
  const reach = (id: string): Set<string> => {
    const known = after.get(id) ?? new Set([id]);
    after.set(id, known);
    return known;
  };
  const accept = ({ fromSpecId, toSpecId }: Line): void => {
    const gained = [...reach(toSpecId)];
    if (reach(fromSpecId).has(toSpecId)) return;
    for (const known of after.values()) {
      if (known.has(fromSpecId)) for (const id of gained) known.add(id);
    }
  };
  declared.forEach(accept);
  return [
    ...declared,
    ...guessed.filter((line) => {
      if (reach(line.toSpecId).has(line.fromSpecId)) return false;
      accept(line);
      return true;
    }),
  ];
}
