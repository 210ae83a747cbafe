/** What an agent has seen of the files in its workspace, so that it replaces none that it knows in part. */
export class SeenFiles {
  /** By the path: the lines that it has read, or that it knows all of them. */
  readonly #seen = new Map<string, Set<string> | 'all'>();

  noteAll(place: string): void {
    this.#seen.set(place, 'all');
  }

  noteLines(place: string, lines: readonly string[], all: readonly string[]): void {
    const seen = this.#seen.get(place) ?? new Set();
    if (seen === 'all') return;
    for (const line of lines) seen.add(line.trim());
    const knowsAll = all.every((line) => seen.has(line.trim()));
    this.#seen.set(place, knowsAll ? 'all' : seen);
  }

  /** What the agent writes itself, it knows. */
  noteChange(place: string, before: string, after: string): void {
    const seen = this.#seen.get(place);
    if (!(seen instanceof Set)) return;
    const old = new Set(before.split('\n').map((line) => line.trim()));
    for (const line of after.split('\n')) if (!old.has(line.trim())) seen.add(line.trim());
  }

  isPartlySeen(place: string): boolean {
    return this.#seen.get(place) instanceof Set;
  }

  /** The number of the first line that the agent would remove without having seen it. */
  firstLost(place: string, before: string, after: string): number | undefined {
    const seen = this.#seen.get(place);
    if (!(seen instanceof Set)) return undefined;
    const kept = new Set(after.split('\n').map((line) => line.trim()));
    const isLost = (line: string) => line !== '' && !seen.has(line) && !kept.has(line);
    const lost = before.split('\n').findIndex((line) => isLost(line.trim()));
    return lost === -1 ? undefined : lost + 1;
  }
}
