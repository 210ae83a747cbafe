import { truncate } from '#shared/agent/texts';
import { errorLines } from '#shared/text/error-lines';
import { FAILED_TEST, PASSED_TEST } from '#shared/text/failed-tests';
import { startOf } from '#shared/text/start-of';

const MAX_CMD_OUTPUT = 6000;
const OUTPUT_HEAD = 1500;
const MAX_KEY_LINES = 2000;
const MIN_TAIL = 1000;
const MAX_FILES = 8;

function errorsIn(output: string): string[] {
  const lines = output.split('\n').filter((line) => !PASSED_TEST.test(line));
  const failed = lines.filter((line) => FAILED_TEST.test(line));
  return [...new Set([...failed, ...errorLines(lines)])];
}

/** As much of a command's output as its model needs: the beginning, the errors and the end. */
export function commandOutputForAgent(output: string, max = MAX_CMD_OUTPUT): string {
  if (output.length <= max) return output;
  const head = startOf(output, OUTPUT_HEAD);
  const errors = startOf(errorsIn(output).join('\n'), MAX_KEY_LINES);
  const keyLines = errors && `\n…\nKey lines:\n${errors}\n`;
  const tail = output.slice(-Math.max(MIN_TAIL, max - OUTPUT_HEAD - keyLines.length));
  const omitted = output.length - head.length - tail.length;
  return `${head}\n…[${omitted} characters omitted]${keyLines}\n…\n${tail}`;
}

const EXTENSIONS =
  'java|kts?|scala|groovy|tsx?|jsx?|mjs|py|go|rs|cs|fs|vb|rb|php|swift|dart|exs?|cc?|cpp|hpp?|vue|svelte|xml|gradle|json|ya?ml|toml|properties';
/** A path before a line number: "src/a.ts:12", "App.java:[12,5]". */
const NAMED_FILE = new RegExp(
  `(?<![^\\s(["'])((?:/?(?:[\\w.@-]+/)+|/)?[\\w.@-]+\\.(?:${EXTENSIONS}))[:[(]{1,2}\\s*\\d`,
  'g',
);

/** The files that a failure names, each once. */
export function filesNamedInOutput(output: string): string[] {
  const files = output
    .matchAll(NAMED_FILE)
    .map(([, path = '']) => path.replace(/^\/.*?\/(?=src\/)/, ''));
  return [...new Set(files)].slice(0, MAX_FILES);
}

const MAX_REPEATED_ERRORS = 20;
const MAX_REPEATED_OUTPUT = 3000;

/** What the model reads in place of running a command that can only fail again. */
export function repeatedFailedCommandObservation(
  command: string,
  output: string,
  repeats: number,
): string {
  const errors = errorsIn(output).slice(0, MAX_REPEATED_ERRORS);
  const files = filesNamedInOutput(output).join(', ');
  const count = repeats > 1 ? ` (this is repeat ${repeats})` : '';
  return [
    `\`${command}\` was not run again: it already failed, and no file has changed since, so it would fail the same way${count}.`,
    errors.length > 0
      ? `The errors it reported:\n${errors.join('\n')}`
      : `Its output:\n${truncate(output, MAX_REPEATED_OUTPUT)}`,
    files
      ? `Fix them first — read and edit these files: ${files}. Then run the command again to confirm.`
      : 'Fix the cause shown above first (edit the code or configuration it names), then run the command again to confirm.',
    'If the cause is outside the code (a missing tool, a service, credentials), use ask_user.',
  ].join('\n\n');
}

const MAX_SUMMARY_ERRORS = 6;

/**
 * The command that the work still fails at, with its errors; empty when there is none. `failed`
 * holds the output of each failed command by its text in single blanks.
 */
export function lastFailureSummary(
  failed: ReadonlyMap<string, { readonly output: string }>,
  pending: { readonly command: string; readonly exitCode: number } | undefined,
): string {
  if (!pending) return '';
  const output = failed.get(pending.command.trim().replace(/\s+/g, ' '))?.output ?? '';
  return [
    `Last failing command: \`${pending.command}\` (exit ${pending.exitCode})`,
    ...errorsIn(output).slice(0, MAX_SUMMARY_ERRORS),
  ].join('\n');
}
