import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { QualityGateEvidence, QualityGateRun } from '#shared/projects/quality-gates';
import type { ProjectIntakeContract } from '#shared/projects/readiness';
import type { SpecAssuranceResult } from '#shared/records/project';

import type { CheckpointResumeAssessment } from './checkpoints/spec-checkpoint';

/** The project has blockers that nobody waived. */
export class ProjectIntakeBlockedError extends Error {
  override readonly name = 'ProjectIntakeBlockedError';
  readonly code = 'PROJECT_INTAKE_BLOCKED';

  constructor(
    message: string,
    readonly contract: ProjectIntakeContract,
  ) {
    super(message);
  }
}

/** Specs need each other in a circle. */
export class ProjectDependencyGraphError extends Error {
  override readonly name = 'ProjectDependencyGraphError';
  readonly code = 'PROJECT_DEPENDENCY_GRAPH_INVALID';

  constructor(
    message: string,
    readonly graph: ProjectDependencyGraph,
  ) {
    super(message);
  }
}

/** What was built is not what the spec asks for. */
export class ProjectAssuranceError extends Error {
  override readonly name = 'ProjectAssuranceError';
  readonly code = 'PROJECT_ASSURANCE_FAILED';

  constructor(readonly result: SpecAssuranceResult) {
    super(result.summary);
  }
}

/** A mandatory quality gate did not pass, or could not run. */
export class ProjectQualityGateError extends Error {
  override readonly name = 'ProjectQualityGateError';
  readonly code = 'PROJECT_QUALITY_GATE_FAILED';

  constructor(
    message: string,
    readonly result: QualityGateRun,
  ) {
    super(message);
  }
}

/** The user closed the question how to go on with failing final checks. */
export class FinalDecisionDeferredError extends Error {
  override readonly name = 'FinalDecisionDeferredError';

  constructor(
    message: string,
    readonly failures: readonly QualityGateEvidence[],
  ) {
    super(message);
  }
}

/** Files, agent or guidance changed since the checkpoint: the user decides how to go on. */
export class SpecCheckpointDivergedError extends Error {
  override readonly name = 'SpecCheckpointDivergedError';
  readonly code = 'SPEC_CHECKPOINT_DIVERGED';

  constructor(
    message: string,
    readonly assessment: CheckpointResumeAssessment,
  ) {
    super(message);
  }
}

export class SpecCheckpointCorruptError extends Error {
  override readonly name = 'SpecCheckpointCorruptError';
  readonly code = 'SPEC_CHECKPOINT_CORRUPT';

  constructor() {
    super(
      'The saved continuation is incomplete or corrupt. Orvane left the workspace untouched. Explicitly restart from the current workspace to create a new safe baseline.',
    );
  }
}

/** An attempt used up its sessions, and what it wrote is kept. */
export class SpecContinuationLimitError extends Error {
  override readonly name = 'SpecContinuationLimitError';
  readonly code = 'SPEC_CONTINUATION_LIMIT';

  constructor(
    readonly sessions: number,
    readonly durableFiles: number,
  ) {
    super(
      `The spec used ${sessions} productive agent sessions and changed ${durableFiles} durable file(s), but has not finished yet.`,
    );
  }
}
