/*
 * Checks how the raw output of a gate becomes a failure class, a shortened text, a few highlights
 * and at last a message for the user. The cases are plain strings and sample evidence, so no
 * command runs here.
 */
import { expect, test } from 'vitest';

import { gateFailureMessage } from './gate-failures';
import { classifyQualityGateFailure, failureHighlights, gateOutputSummary } from './gate-output';
import { sampleEvidence, sampleGate, sampleRun } from './quality.fixture';

// Each row holds output, exit code, command and expected class. A null exit code stands for a
// command that never ended by itself, and only then can the policy wording count: the same kind of
// words with exit 1 are an implementation failure.
test.each([
  ['sh: 1: mvn: not found\n[exit 127]', 127, 'mvn -B test', 'environment'],
  ['bash: line 1: go: command not found\n[exit 127]', 127, 'go test ./...', 'environment'],
  ["'mvn' is not recognized as an internal or external command", 1, 'mvn test', 'environment'],
  ['Error: JAVA_HOME is not set', 1, './mvnw test', 'environment'],
  ["unknown shorthand flag: 'q' in -q\n[exit 125]", 125, 'docker compose config -q', 'environment'],
  // The packages of the project should have brought it.
  ['> jest\nsh: 1: jest: not found\n[exit 127]', 127, 'npm run test', 'implementation'],
  ['> docker ps\nsh: 1: docker: not found\n[exit 127]', 127, 'npm run test', 'environment'],
  ['AssertionError: User 7: not found\n[exit 1]', 1, 'npm run test', 'implementation'],
  ['the command policy is wrong\n[exit 1]', 1, 'npm run test', 'implementation'],
  ['Project quality gate blocked command "x" by the command policy.', null, 'x', 'policy'],
  ['it needs the container sandbox, but it is unavailable: none', null, 'x', 'policy'],
])('%j is told from other failures', (output, exitCode, command, expected) => {
  expect(classifyQualityGateFailure(output, exitCode, false, command)).toBe(expected);
});

test('a long output keeps its errors and its end', () => {
  const output = `error: the cause\n${'filler\n'.repeat(2000)}the end`;
  const summary = gateOutputSummary(output);
  expect(summary).toMatch(/^error: the cause\n…\n[^]*the end$/);
  // The 16 characters of the error line and the 3 of the joint leave 3981 for the tail, which
  // makes exactly 4000.
  expect(summary).toHaveLength(4000);
});

test('highlights are the lines that tell, or else the last', () => {
  // The `[INFO]` line is noise although it says ERROR, `0 failed` has no count above zero, and the
  // repeated `✖ adds` is kept once.
  expect(
    failureHighlights(
      '[INFO] ERROR count\n[ERROR] Tests run: 5, Failures: 1\nok\n 2 passed, 0 failed\n✖ adds\n✖ adds\n[exit 1]',
    ),
  ).toEqual(['Tests run: 5, Failures: 1', '✖ adds']);
  expect(failureHighlights("not ok 1 - adds\n  error: 'broken'\n# fail 1\n# todo 0")).toEqual([
    'not ok 1 - adds',
    "error: 'broken'",
  ]);
  // No line tells of a failure, so the last four remain, after the blank line and the exit mark
  // are dropped.
  expect(failureHighlights('a\nb\n\nc\nd\ne\n[exit 1]')).toEqual(['b', 'c', 'd', 'e']);
});

test('the user learns what to install, or what failed', () => {
  const maven = sampleEvidence({
    gate: sampleGate({ label: 'Maven tests', command: 'mvn -B test' }),
    failureClass: 'environment',
    outputSummary: 'sh: 1: mvn: not found\n[exit 127]',
    exitCode: 127,
  });
  expect(gateFailureMessage(sampleRun(maven))).toBe(
    'Verification could not run on this machine: Maven tests needs `mvn`. Install mvn (and make sure it is on PATH), then Resume. Implementation files were preserved.',
  );
  // The second failure is of the implementation, so the message lists both instead of asking for
  // an installation.
  expect(gateFailureMessage(sampleRun(maven, sampleEvidence()))).toContain(
    '• Node test (`npm run test`, exit 1): AssertionError: 1 is not 2\n',
  );
});
