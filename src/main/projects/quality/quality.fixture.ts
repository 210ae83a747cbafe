/*
 * Builds throwaway project folders and sample gates, evidence and runs for the tests. The samples
 * nest, evidence holding a gate and a run holding evidence, and by default describe a mandatory
 * gate that failed in the implementation.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import type {
  QualityGate,
  QualityGateEvidence,
  QualityGateRun,
} from '#shared/projects/quality-gates';

/** A new folder with these files. Those whose path ends in "!" can be executed. */
export function projectFolder(parent: string, files: Readonly<Record<string, string>>): string {
  const root = mkdtempSync(join(parent, 'project-'));
  for (const [path, text] of Object.entries(files)) {
    // The "!" is only a mark for the mode and must not end up in the file name.
    const file = join(root, path.replace(/!$/, ''));
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text, { mode: path.endsWith('!') ? 0o755 : 0o644 });
  }
  return root;
}

/**
 * The command doubles as the id, so gates with different commands stay distinct; without one the
 * id is `g`.
 */
export const sampleGate = (gate: Partial<QualityGate> = {}): QualityGate => ({
  id: gate.command ?? 'g',
  profileId: 'node',
  label: 'Node test',
  command: 'npm run test',
  moduleRoot: '.',
  stage: 'spec',
  severity: 'mandatory',
  source: 'detected',
  ...gate,
});

export const sampleEvidence = (
  evidence: Partial<QualityGateEvidence> = {},
): QualityGateEvidence => ({
  id: 'e',
  runId: 'r',
  projectId: 'p',
  specId: null,
  gate: sampleGate(),
  status: 'failed',
  failureClass: 'implementation',
  exitCode: 1,
  outputSummary: 'AssertionError: 1 is not 2',
  startedAt: '2026-01-01T00:00:00.000Z',
  completedAt: '2026-01-01T00:00:01.000Z',
  durationMs: 1000,
  ...evidence,
});

/**
 * Any evidence makes the run a failed one, whatever its own status; pass none for a run that
 * passed.
 */
export const sampleRun = (...evidence: readonly QualityGateEvidence[]): QualityGateRun => ({
  runId: 'r',
  projectId: 'p',
  specId: null,
  stage: 'project',
  status: evidence.length > 0 ? 'failed' : 'passed',
  mandatoryPassed: evidence.length === 0,
  evidence,
});
