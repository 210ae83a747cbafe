import type { TaskStepRecord } from '#shared/records/task';

import { prettyJson } from '../../result/pretty-json';
import { readableLogLine } from '../readable-log';

const CONFIGURATION = /^configuration:\s*/i;

/** One of the texts that a step has left behind. */
export interface StepText {
  readonly id: 'inputs' | 'config' | 'outputs' | 'logs';
  readonly label: string;
  readonly copyLabel: string;
  readonly text: string;
}

function lines({ logs }: TaskStepRecord): string[] {
  return (logs ?? '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
}

export function logLines(step: TaskStepRecord): string[] {
  return lines(step).filter((line) => !CONFIGURATION.test(line));
}

/**
 * What the step said last, as people read it. That it is done stands beside its name already, and why
 * it failed says more than that the run went on.
 */
export function latestLog(step: TaskStepRecord): string {
  const end = `✔ Step "${step.stepName}" succeeded.`;
  const failure = `✖ Step "${step.stepName}" `;
  const line = logLines(step)
    .map(readableLogLine)
    .findLast((each) => each !== end && !each.startsWith('Continuing past failed step'));
  return (line ?? '').replace(`${failure}attempt`, 'Attempt').replace(`${failure}failed: `, '');
}

/** Why a running step began again. Nothing while the latest line says so itself. */
export function failedAttempt(step: TaskStepRecord): string {
  const failure = /\battempt (\d+\/\d+ failed: .+)/;
  const lines = logLines(step);
  const last = lines.findLast((line) => failure.test(line));
  return last && last !== lines.at(-1) ? `Attempt ${failure.exec(last)?.[1]}` : '';
}

/** What the step was told to do, in one line. */
export function configurationLine(step: TaskStepRecord): string {
  return (
    lines(step)
      .find((line) => CONFIGURATION.test(line))
      ?.replace(CONFIGURATION, '') ?? ''
  );
}

/** Those that are not empty. The configuration stands in for missing inputs. */
export function stepTexts(step: TaskStepRecord): readonly StepText[] {
  const inputs = prettyJson(step.stepInputs ?? '');
  const texts: StepText[] = [
    { id: 'inputs', label: 'Inputs', copyLabel: 'Copy inputs JSON', text: inputs },
    {
      id: 'config',
      label: 'Configuration',
      copyLabel: 'Copy configuration',
      text: inputs ? '' : configurationLine(step),
    },
    {
      id: 'outputs',
      label: 'Outputs',
      copyLabel: 'Copy outputs JSON',
      text: prettyJson(step.stepOutputs ?? ''),
    },
    { id: 'logs', label: 'Logs', copyLabel: 'Copy logs', text: logLines(step).join('\n') },
  ];
  return texts.filter(({ text }) => text !== '');
}
