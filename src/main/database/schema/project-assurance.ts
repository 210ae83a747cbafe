import { integer, storedTable, text } from '../table';

const PROJECT = 'REFERENCES projects(id) ON DELETE CASCADE';
const SPEC = 'REFERENCES project_specs(id) ON DELETE CASCADE';

/** The current or last scheduling run of each project. */
export const projectSchedulerRuns = storedTable('project_scheduler_runs', 'projects', {
  projectId: text('PRIMARY KEY'),
  runId: text('NOT NULL'),
  graphRevision: integer('NOT NULL'),
  graphFingerprint: text('NOT NULL'),
  status: text('NOT NULL').of<'running' | 'paused' | 'completed' | 'failed'>(),
  limitsJson: text('NOT NULL'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export type SchedulerItemStatus =
  'queued' | 'admitted' | 'running' | 'backpressured' | 'done' | 'failed' | 'cancelled';

export const projectSchedulerItems = storedTable(
  'project_scheduler_items',
  'projects',
  {
    projectId: text(`NOT NULL ${PROJECT}`),
    runId: text('NOT NULL'),
    specId: text(`NOT NULL ${SPEC}`),
    status: text('NOT NULL').of<SchedulerItemStatus>(),
    sequence: integer('NOT NULL'),
    waitCycles: integer('NOT NULL DEFAULT 0'),
    attempt: integer('NOT NULL DEFAULT 0'),
    providerId: text(),
    model: text(),
    /** When an item that the provider held back may run again. */
    availableAt: text(),
    startedAt: text(),
    completedAt: text(),
    updatedAt: text('NOT NULL'),
  },
  'PRIMARY KEY (project_id, spec_id)',
).withIndexes({
  idx_project_scheduler_items_ready: '(project_id, status, sequence)',
  idx_project_scheduler_items_available: '(project_id, available_at)',
});

export type CheckpointStatus = 'active' | 'resumable' | 'diverged' | 'superseded' | 'completed';

/** One row per attempt to build a spec. */
export const projectSpecCheckpoints = storedTable('project_spec_checkpoints', 'projects', {
  id: text('PRIMARY KEY'),
  projectId: text(`NOT NULL ${PROJECT}`),
  specId: text(`NOT NULL ${SPEC}`),
  attemptId: text('NOT NULL'),
  sequence: integer('NOT NULL'),
  status: text('NOT NULL').of<CheckpointStatus>(),
  provider: text(),
  model: text(),
  protocol: text(),
  continuationJson: text('NOT NULL'),
  completedActionIdsJson: text('NOT NULL'),
  touchedPathsJson: text('NOT NULL'),
  manifestJson: text('NOT NULL'),
  verificationState: text('NOT NULL'),
  identityJson: text('NOT NULL'),
  guidanceFingerprint: text('NOT NULL'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_spec_checkpoints_spec_updated: '(spec_id, updated_at DESC)',
  idx_spec_checkpoints_attempt_sequence: 'UNIQUE (attempt_id, sequence)',
});

export const projectQualityProfiles = storedTable('project_quality_profiles', 'projects', {
  projectId: text(`PRIMARY KEY ${PROJECT}`),
  profileJson: text('NOT NULL'),
  fingerprint: text('NOT NULL'),
  reviewedAt: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

/** One row per quality gate that ran. */
export const projectQualityGateEvidence = storedTable('project_quality_gate_evidence', 'projects', {
  id: text('PRIMARY KEY'),
  runId: text('NOT NULL'),
  projectId: text(`NOT NULL ${PROJECT}`),
  /** None for a run over the whole project. */
  specId: text(SPEC),
  gateId: text('NOT NULL'),
  stage: text('NOT NULL'),
  status: text('NOT NULL').of<'passed' | 'failed' | 'blocked' | 'cancelled'>(),
  failureClass: text('NOT NULL'),
  evidenceJson: text('NOT NULL'),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_project_quality_evidence_project: '(project_id, created_at DESC)',
  idx_project_quality_evidence_spec: '(spec_id, created_at DESC)',
});
