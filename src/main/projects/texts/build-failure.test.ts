/*
 * Checks how errors of a build are sorted into categories and worded for the user. Real error
 * classes are used where possible, because both functions go by class, code and message. Results
 * that would be long to build are cut down to the fields that matter and cast.
 */
import { expect, it } from 'vitest';

import type { QualityGateRun } from '#shared/projects/quality-gates';
import type { SpecAssuranceResult } from '#shared/records/project';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import {
  AgentActionFormatError,
  AgentStalledError,
  AgentVerificationError,
} from '../../agents/session/errors';
import { NoAnswerError } from '../../providers/gateway/attempt-failure';
import {
  ProjectAssuranceError,
  ProjectQualityGateError,
  SpecContinuationLimitError,
} from '../build-errors';
import { isAutoRetryable, presentSpecBuildFailure, traceFailureCategory } from './build-failure';

/**
 * The id `persisted_changes` on a failed mandatory check is what selects the message about missing
 * implementation files.
 */
const unverified = new ProjectAssuranceError({
  status: 'failed',
  summary: 'Verification failed.',
  checks: [
    { id: 'persisted_changes', label: 'Changes', mandatory: true, passed: false, detail: 'None.' },
  ],
} as unknown as SpecAssuranceResult);

// The plain errors are sorted by their message alone. The bare string at the end shows that a
// thrown value need not be an error and need not have a code.
it.each([
  [unverified, 'verification_failure'],
  [new AgentVerificationError({ command: 'npm test', exitCode: 1 }), 'verification_failure'],
  [new SpecContinuationLimitError(8, 3), 'step_limit'],
  [new AgentStalledError('repeated_action', 3, 'read_file'), 'model_failure'],
  [new Error('The plan has a dependency cycle'), 'dependency_blocked'],
  [new Error('Blocked by the policy'), 'policy_denial'],
  [new Error('Request timed out'), 'timeout'],
  [new WorkflowCancelledError(), 'cancelled'],
  ['anything', 'unknown'],
])('%s is a %s', (error, category) => {
  expect(traceFailureCategory(error)).toBe(category);
});

it('tries nothing again that the user ended or that has to wait', () => {
  expect(isAutoRetryable('model_failure')).toBe(true);
  expect(isAutoRetryable('cancelled') || isAutoRetryable('dependency_blocked')).toBe(false);
});

// No agent here has a model, so the texts fall back to general words. The name Ollama brings in
// the advice on model size, a blank command gets a description in its place, and a NoAnswerError
// shows its advice instead of its list of attempts.
it.each([
  [unverified, /no implementation files were created/],
  [new AgentActionFormatError(3), /Model the selected model could not .*7B or larger/],
  [
    new AgentVerificationError({ command: ' ', exitCode: 2 }),
    /"the latest verification command" still/,
  ],
  [new NoAnswerError('a: 500; b: 500', 'Start the model server.'), /^Start the model server\.$/],
])('explains "%s"', (error, message) => {
  expect(presentSpecBuildFailure(error, { name: 'Ollama' }).message).toMatch(message);
});

// The message has a line break, so it would make a poor title; the gates in the result are named
// instead.
it('names the failing checks in one line', () => {
  const gate = { label: 'Node test', command: 'npm test', severity: 'mandatory' };
  const run = { evidence: [{ gate, status: 'failed' }] } as unknown as QualityGateRun;
  const error = new ProjectQualityGateError('Failed:\n- Node test', run);
  expect(presentSpecBuildFailure(error, undefined).title).toBe(
    'Still failing: Node test (`npm test`)',
  );
});
