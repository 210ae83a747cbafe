/*
 * Checks the decisions and texts that follow a spec's failed verification. A small builder makes
 * verdicts in which chosen checks fail, and the cases combine them with gate evidence from the
 * fixture. The goal text is matched by its parts, so headings, details and instructions must keep
 * their order and line breaks.
 */
import { expect, test } from 'vitest';

import type { SpecAssuranceResult, SpecCompletionContract } from '#shared/records/project';

import { sampleEvidence, sampleGate } from './quality.fixture';
import {
  assuranceRepairGoal,
  isRepairable,
  onlyPlacementFailed,
  unrunnableVerificationCommands,
} from './spec-repair';

/** A verdict in which only the mandatory checks of these ids failed. */
const verdict = (failed: readonly string[], status: SpecAssuranceResult['status'] = 'failed') => ({
  version: 1 as const,
  contractId: 'c',
  status,
  decidedAt: '',
  workspaceFingerprint: '',
  changedFiles: [],
  commandEvidence: [],
  checks: [...new Set([...failed, 'non_empty_output'])].map((id) => ({
    id,
    label: id,
    mandatory: true,
    passed: !failed.includes(id),
    detail: `About ${id}`,
  })),
  summary: '',
});

/**
 * Its one path and one command are what the instructions in the goal are expected to name.
 */
const contract: SpecCompletionContract = {
  version: 1,
  specContentHash: '',
  requiresFileChanges: true,
  expectedPaths: [{ path: 'src/a.js', source: '' }],
  requiredSymbols: [],
  verificationCommands: ['npm test'],
  acceptanceCriteria: [],
  dependencies: [],
  guidance: { rules: [], skills: [] },
  contractId: 'c',
  derivedAt: '',
};

// Columns: failed checks, failed gates, whether a repair helps, whether only the placement failed.
// The second and third rows add a check that is not about placement; the fourth adds a failed
// gate, which also rules placement out. A failed dependency check rules out both, and so does
// having no failure at all.
test.each([
  [['expected_deliverables'], [], true, true],
  [['expected_deliverables', 'persisted_changes'], [], true, false],
  [['expected_deliverables', 'non_empty_output'], [], true, false],
  [['expected_deliverables'], [sampleEvidence()], true, false],
  [[], [sampleEvidence()], true, false],
  [['dependencies', 'expected_deliverables'], [], false, false],
  [[], [], false, false],
])('what failed decides whether a repair helps: %j', (failed, gates, repairable, placement) => {
  expect(isRepairable(verdict(failed), gates)).toBe(repairable);
  expect(onlyPlacementFailed(verdict(failed), gates)).toBe(placement);
  // The blocked status wins over whatever else failed.
  expect(isRepairable(verdict(failed, 'blocked'), gates)).toBe(false);
});

test('commands that cannot run here are told with the reason', () => {
  const gate = sampleGate({ command: './mvnw -B test' });
  // `npm test` ran and exited with 1, so it can run and is left out. The wrapper call `./mvnw -B
  // test` stands for `mvn test`, and `go test ./...` for `go test`.
  const unrunnable = unrunnableVerificationCommands({
    required: ['npm test', 'mvn test', 'pytest', 'go test'],
    isPermitted: (command) => command !== 'pytest',
    agentEvidence: [
      { command: 'npm test', exitCode: 1 },
      { command: 'go test ./...', exitCode: 127 },
    ],
    gateEvidence: [sampleEvidence({ gate, failureClass: 'environment' })],
  });
  expect([...unrunnable]).toEqual([
    ['mvn test', 'the tool it needs is not installed on this machine'],
    ['pytest', 'the project command policy does not permit it'],
    ['go test', 'the tool it needs is not installed on this machine'],
  ]);
});

test('the agent learns what failed, where, and what to do', () => {
  const goal = assuranceRepairGoal({
    assurance: verdict(['expected_deliverables', 'verification_commands']),
    gateFailures: [sampleEvidence({ gate: sampleGate({ moduleRoot: 'web' }) })],
    contract,
    round: 1,
    maxRounds: 3,
  });
  expect(goal).toContain('# Verification repair (round 1 of 3)');
  // The dot does not match a line break, so the instruction with the path must be on the line
  // right after the detail.
  expect(goal).toMatch(
    /## Failed: expected_deliverables\nAbout expected_deliverables\n.*`src\/a\.js`/,
  );
  expect(goal).toMatch(/## Failed: verification_commands\n.*\n.*`npm test`/);
  // A module other than the project folder is named after the command.
  expect(goal).toContain(
    '`npm run test` in `web` exited with code 1. Output (tail):\n```\nAssertionError: 1 is not 2\n```',
  );
});
