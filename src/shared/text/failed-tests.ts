import { startOf } from '#shared/text/start-of';

/** How test programs begin the lines that tell what failed, and those of the tests that passed. */
export const FAILED_TEST = /^\s*(?:not ok\b|(?:--- )?FAIL|[✖✗×]|(?:expected|actual)\b)/i;
export const PASSED_TEST = /^\s*(?:ok\b|(?:--- )?PASS|[✔✓])/;

/** Surely the line of a test that passed, and no part of what another one compared. */
const PASSED_LINE = /^\s*(?:ok \d+ |(?:--- )?PASS[: ]|[✔✓] ).*\n/gm;

/** Enough for what was expected, what came, and where. */
const LINES_OF_A_FAILURE = 20;
const END_SHARE = 0.25;
/** Where the test program itself was. */
const OWN_FRAME = /^\s+at .*(?:node_modules[\\/]|node:)/;

/**
 * The end of a test program's output without the tests that passed, behind the failures that would be cut off: most programs name
 * each of them where it happened, and then go on with hundreds of tests.
 */
export function endWithFailures(output: string, length: number): string {
  const end = output.slice(-length).replace(PASSED_LINE, '');
  const lines = output.slice(0, -length).split('\n');
  const failures: string[] = [];
  for (let at = 0; at < lines.length; at++) {
    if (!FAILED_TEST.test(lines[at] ?? '')) continue;
    const rest = lines.slice(at, at + LINES_OF_A_FAILURE);
    const next = rest.findIndex((line) => PASSED_TEST.test(line));
    const failure = next === -1 ? rest : rest.slice(0, next);
    failures.push(...failure.filter((line) => !OWN_FRAME.test(line)));
    at += failure.length - 1;
  }
  if (failures.length === 0) return end;
  const room = length - Math.round(length * END_SHARE);
  const shown = startOf(failures.join('\n'), room);
  return `${shown}\n…\n${end.slice(-(length - shown.length))}`;
}
