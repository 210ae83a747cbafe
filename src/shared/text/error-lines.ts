const MAX_LINES = 30;

const TELLING =
  /\b(error|exception|failed|failure|cannot|can't|could not|unable to|not found|no such|undefined|denied|refused|traceback|panic|fatal|missing|unresolved|symbol)\b|^\s+(symbol|location|at |caused by)/i;
/** What build tools add to every failure. */
const NOISE =
  /\[help \d+\]|re-run maven|for more information about the errors|to see the full stack trace|-> \[help|^\s*\[error\]\s*$/i;
const TAG = /^\[(error|warn|warning)\]/i;

/** The lines of a program's output that look like the cause of its failure, each once. */
export function errorLines(lines: readonly string[]): string[] {
  const found = new Map<string, string>();
  for (const line of lines) {
    const said = line.replace(TAG, '').trim();
    if (said && !found.has(said) && TELLING.test(line) && !NOISE.test(line)) found.set(said, line);
    if (found.size === MAX_LINES) break;
  }
  return [...found.values()];
}
