/** How much of a command's output the feed shows. */
const MOST_LINES = 400;
// oxlint-disable-next-line no-control-regex -- Terminal control sequences begin with ESC.
const CONTROL_SEQUENCE = /\u001B\[[\d;?]*[ -/]*[@-~]/g;

/** The end of a command's output as plain text, and how many lines came before it. */
export function outputLines(output: string): { readonly text: string; readonly hidden: number } {
  const lines = output
    .replace(CONTROL_SEQUENCE, '')
    .replace(/\r(?!\n)/g, '\n')
    .split(/\r?\n/);
  const end = lines.findLastIndex((line) => line.trim() !== '') + 1;
  const hidden = Math.max(0, end - MOST_LINES);
  return { text: lines.slice(hidden, end).join('\n'), hidden };
}
