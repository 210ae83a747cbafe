import type { QualityGateEvidence } from '#shared/projects/quality-gates';
import { errorLines } from '#shared/text/error-lines';

import { missingTool } from './missing-tool';

const MAX_OUTPUT = 4000;
const MAX_ERRORS = 1600;
const JOINT = '\n…\n';
const MAX_HIGHLIGHT = 220;

const FAILURE = new RegExp(
  [
    String.raw`\b(?:FAIL|FAILED|FAILURES?|ERROR|Error)\b`,
    'Exception|AssertionError|[eE]xpected',
    '[✕✖✗×]',
    '^(?:not ok|error:) ',
    'Tests run:.*(?:Failures|Errors): [1-9]',
    String.raw`\b[1-9]\d* fail(?:ed|ing)\b`,
    String.raw`error\[|error TS\d|:\d+:\d+: error`,
    ': (?:command )?not found|cannot find symbol|BUILD FAILURE|npm ERR!',
  ].join('|'),
);
const NOISE =
  /^(?:\[(?:INFO|DEBUG)\]|at (?:(?:java|jdk|sun|org\.junit|org\.apache)\b|node:|(?:Object|Module|process)\.))/;
/** How a command ended stands beside its output already. */
const EXIT_MARK = /^\[exit -?\d+\]$/;

/** As much of a gate's output as is kept: its errors and its end. */
export function gateOutputSummary(output: string): string {
  if (output.length <= MAX_OUTPUT) return output;
  const errors = errorLines(output.split('\n')).join('\n').slice(0, MAX_ERRORS);
  if (!errors) return output.slice(-MAX_OUTPUT);
  return errors + JOINT + output.slice(errors.length + JOINT.length - MAX_OUTPUT);
}

/** The lines that tell what went wrong; the last ones when none does. */
export function failureHighlights(output: string, max = 6): string[] {
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !EXIT_MARK.test(line));
  const telling = lines
    .filter((line) => FAILURE.test(line) && !NOISE.test(line))
    .map((line) => line.replace(/^\[ERROR\]\s*/, '').slice(0, MAX_HIGHLIGHT))
    .filter(Boolean);
  return telling.length > 0 ? [...new Set(telling)].slice(0, max) : lines.slice(-Math.min(max, 4));
}

export function classifyQualityGateFailure(
  output: string,
  exitCode: number | null,
  cancelled: boolean,
  command = '',
): QualityGateEvidence['failureClass'] {
  if (cancelled) return 'cancelled';
  if (exitCode === 0) return 'none';
  if (missingTool(command, output, exitCode)) return 'environment';
  // A command that ended was allowed to run, whatever it wrote.
  return exitCode === null && /blocked command|command policy|sandbox.*unavailable/i.test(output)
    ? 'policy'
    : 'implementation';
}

/** One failure in one line, with its command and what it said. */
export function describeGateFailure({
  gate,
  exitCode,
  outputSummary,
}: QualityGateEvidence): string {
  const exit = exitCode === null ? '' : `, exit ${exitCode}`;
  const highlights = failureHighlights(outputSummary, 4).join(' · ');
  return `${gate.label} (\`${gate.command}\`${exit})${highlights && `: ${highlights}`}`;
}
