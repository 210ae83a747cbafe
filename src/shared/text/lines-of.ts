/**
 * The lines of a text that comes in pieces. What stands behind the last line feed is a line too.
 * `withinLimit` gets each line as far as it has come, and fails when that is too long.
 */
export async function* linesOf(
  pieces: AsyncIterable<string>,
  withinLimit: (line: string) => string,
): AsyncGenerator<string> {
  let rest = '';
  for await (const text of pieces) {
    rest = withinLimit(rest + text);
    // A line can be very long, so it is searched only once it has an end.
    if (!text.includes('\n')) continue;
    const lines = rest.split(/\r?\n/);
    rest = lines.pop() ?? '';
    yield* lines;
  }
  yield rest;
}
