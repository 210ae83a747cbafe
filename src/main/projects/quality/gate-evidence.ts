/*
 * Keeps the result of every gate passed to it as a database row and works out from those rows
 * which mandatory gates still block a project. Each row carries the whole evidence as JSON beside
 * a few plain columns; reads filter and sort by columns, then rebuild the evidence from the JSON,
 * dropping rows that do not parse.
 */
import type { QualityGate, QualityGateEvidence } from '#shared/projects/quality-gates';

import { getDb, safeParse } from '../../database/client';
import { projectQualityGateEvidence } from '../../database/schema/project-assurance';
import { storedProfile } from './stored-profile';

const MAX_ITEMS = 1000;

export function storeEvidence(evidence: QualityGateEvidence): void {
  const { id, runId, projectId, specId, gate, status, failureClass, completedAt } = evidence;
  getDb().insert(projectQualityGateEvidence, {
    id,
    runId,
    projectId,
    specId,
    gateId: gate.id,
    stage: gate.stage,
    status,
    failureClass,
    evidenceJson: JSON.stringify(evidence),
    createdAt: completedAt,
  });
}

/** Newest first; of the whole project alone when `specId` is null. */
export const listEvidence = (
  projectId: string,
  limit = 200,
  specId?: null,
): QualityGateEvidence[] =>
  getDb()
    .list(projectQualityGateEvidence, {
      where: specId === null ? { projectId, specId } : { projectId },
      order: ['createdAt desc', 'rowid desc'],
      limit: Math.min(Math.max(limit, 1), MAX_ITEMS),
    })
    .flatMap(({ evidenceJson }) => safeParse<QualityGateEvidence | null>(evidenceJson, null) ?? []);

/** What the last look at the whole project found, of the gates that it still has. */
export function blockingProjectFailures(projectId: string): QualityGateEvidence[] {
  // Undefined while no profile is stored; then no gate is left out below.
  const current = storedProfile(projectId)?.gates.map(({ id }) => id);
  const latest = new Map<QualityGate['id'], QualityGateEvidence>();
  for (const evidence of listEvidence(projectId, MAX_ITEMS, null)) {
    const { id } = evidence.gate;
    // Rows come newest first, so the first one seen for a gate decides: a failure followed by a
    // later pass leaves only the pass.
    if (!latest.has(id) && (current?.includes(id) ?? true)) latest.set(id, evidence);
  }
  return [...latest.values()].filter(
    ({ gate, status }) => gate.severity === 'mandatory' && status !== 'passed',
  );
}
