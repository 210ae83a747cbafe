/*
 * Sorts the evidence of a run into what blocks, what an agent can repair and what the machine
 * lacks, and words the outcome for the user. The other checks all start from the mandatory gates
 * that did not pass, so a failed optional gate neither blocks nor shows up in the message. The
 * message asks for an installation only if every blocking failure is of the environment; one
 * implementation failure among them turns it into the list of failures.
 */
import type { QualityGateEvidence, QualityGateRun } from '#shared/projects/quality-gates';

import { describeGateFailure } from './gate-output';
import { gateTool, missingTool, NODE_TOOLS } from './missing-tool';

type Evidence = readonly QualityGateEvidence[];

/** What stops a build. */
export const blockingQualityGateFailures = ({ evidence }: Pick<QualityGateRun, 'evidence'>) =>
  evidence.filter(({ gate, status }) => gate.severity === 'mandatory' && status !== 'passed');

/** What an agent can put right. */
export const implementationGateFailures = (evidence: Evidence): QualityGateEvidence[] =>
  blockingQualityGateFailures({ evidence }).filter(
    ({ failureClass }) => failureClass === 'implementation',
  );

/** Whether only this machine is in the way: the user has to install something. */
export const isEnvironmentOnlyFailure = (run: Pick<QualityGateRun, 'evidence'>): boolean =>
  isOfEnvironment(blockingQualityGateFailures(run));

/**
 * The length check matters because `every` is true for an empty list, and a run without failures
 * would then pass for a machine problem.
 */
const isOfEnvironment = (failures: Evidence): boolean =>
  failures.length > 0 && failures.every(({ failureClass }) => failureClass === 'environment');

/** Tells the user what failed and what to do about it. */
export function gateFailureMessage(run: QualityGateRun): string {
  const failures = blockingQualityGateFailures(run);
  if (isOfEnvironment(failures)) return missingToolsMessage(failures);
  if (failures.length === 0) return 'The checks were stopped before all of them had run.';
  return [
    'Quality verification failed:',
    ...failures.map((failure) => `• ${describeGateFailure(failure)}`),
    'The work is kept. Retry to let the agent repair it, or correct the implementation yourself first.',
  ].join('\n');
}

function missingToolsMessage(failures: Evidence): string {
  // When the output names nothing missing, the program that the gate's command starts stands in.
  const missing = failures.map(({ gate, outputSummary, exitCode }) => ({
    label: gate.label,
    tool: missingTool(gate.command, outputSummary, exitCode) ?? gateTool(gate.command),
  }));
  // Two gates that both lack `mvn` are each named in `needs`, but the install advice lists it
  // once.
  const tools = [...new Set(missing.map(({ tool }) => tool))];
  const needs = missing.map(({ label, tool }) => `${label} needs \`${tool}\``).join('; ');
  const notes = [
    tools.includes('Docker') && 'Docker has to be running, too. ',
    tools.some((tool) => NODE_TOOLS.includes(tool)) &&
      'Orvane can install a Node runtime for you from the project page. ',
  ].filter(Boolean);
  return `Verification could not run on this machine: ${needs}. Install ${tools.join(', ')} (and make sure it is on PATH), then Resume. ${notes.join('')}Implementation files were preserved.`;
}
