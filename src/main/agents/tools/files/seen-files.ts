/** What an agent has seen of the files in its workspace, so that it replaces no text that it doesn't know. */
export class SeenFiles {
  /** By the path. The user may have written more since. */
  readonly #lines = new Map<string, Set<string>>();

  noteAll(place: string, text: string): void {
    this.#lines.set(place, new Set(linesOf(text)));
  }

  noteLines(place: string, lines: readonly string[]): void {
    const seen = this.#lines.get(place) ?? new Set();
    for (const line of lines) seen.add(line.trim());
    this.#lines.set(place, seen);
  }

  /** What the agent writes itself, it knows. */
  noteChange(place: string, before: string, after: string): void {
    const old = new Set(linesOf(before));
    const seen = this.#lines.get(place);
    for (const line of linesOf(after)) if (!old.has(line)) seen?.add(line);
  }

  knows(place: string): boolean {
    return this.#lines.has(place);
  }

  /** The number of the first line that the agent would remove without having seen it. */
  firstLost(place: string, before: string, after: string): number | undefined {
    const seen = this.#lines.get(place);
    if (!seen) return undefined;
    const kept = new Set(linesOf(after));
    const isLost = (line: string) => line !== '' && !seen.has(line) && !kept.has(line);
    const lost = linesOf(before).findIndex(isLost);
    return lost === -1 ? undefined : lost + 1;
  }
}

const linesOf = (text: string): string[] => text.split('\n').map((line) => line.trim());
