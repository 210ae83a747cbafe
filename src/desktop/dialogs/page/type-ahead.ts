/** Letters typed within this time belong together. */
const PAUSE_MS = 900;

/**
 * Finds the entry that starts with what the user types; the same letter again and again goes
 * through all that start with it. Answers undefined to keys that search nothing, and -1 when
 * nothing matches.
 */
export function createTypeAhead() {
  let typed = '';
  let lastTime = -Infinity;

  return (
    key: string,
    entries: readonly { readonly name: string }[],
    active: number,
  ): number | undefined => {
    const isPause = performance.now() - lastTime > PAUSE_MS;
    // These start a path, and a name does not start with a space.
    if (key.length !== 1 || (isPause && ' /~'.includes(key))) return undefined;
    typed = (isPause ? '' : typed) + key.toLowerCase();
    lastTime = performance.now();

    const isRepeated = typed === key.toLowerCase().repeat(typed.length);
    const start = isRepeated ? key.toLowerCase() : typed;
    const from = Math.max(isRepeated ? active + 1 : active, 0);
    const matches = ({ name }: { name: string }) => name.toLowerCase().startsWith(start);
    const following = entries.slice(from).findIndex(matches);
    return following < 0 ? entries.findIndex(matches) : from + following;
  };
}
