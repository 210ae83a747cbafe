import type { AgentFailureCategory, AgentRun } from '#shared/records/agent-run';
import type { Project, ProjectSpec, ProjectStatusReason } from '#shared/records/project';

import { recordAudit } from '../../audit/audit';
import { getDb, now, withTransaction } from '../../database/client';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import {
  projectSchedulerItems,
  projectSchedulerRuns,
  type SchedulerItemStatus,
} from '../../database/schema/project-assurance';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import {
  publishProject,
  publishSpec,
  storeProjectStatus,
  storeSpecStatus,
} from '../specs/spec-status';

interface BuildEnding {
  readonly project: Project['status'];
  readonly reason?: ProjectStatusReason;
  readonly scheduler: 'paused' | 'completed' | 'failed';
  readonly trace: Exclude<AgentRun['status'], 'running'>;
  /** What the trace says of the failure, where the failure itself does not tell. */
  readonly category?: AgentFailureCategory;
  readonly traceMessage?: string;
  readonly audit?: string;
}

/** Every way in which a whole build ends. */
export const BUILD_ENDINGS = {
  completed: {
    project: 'completed',
    scheduler: 'completed',
    trace: 'completed',
    audit: 'Project Build Completed',
  },
  /** The user took the final checks as they are. */
  accepted: {
    project: 'completed',
    reason: 'known_failures',
    scheduler: 'completed',
    trace: 'completed',
    audit: 'Project Build Accepted With Known Failures',
  },
  pausedByUser: {
    project: 'paused',
    reason: 'user',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'cancelled',
    traceMessage: 'Project build was paused by the user.',
    audit: 'Project Build Paused',
  },
  launchPaused: {
    project: 'paused',
    reason: 'user',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'cancelled',
    traceMessage: 'Project launch was paused by the user.',
  },
  sessionsUsed: {
    project: 'paused',
    reason: 'checkpoint',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'step_limit',
  },
  checkpointUnusable: {
    project: 'paused',
    reason: 'decision',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'verification_failure',
  },
  checkpointNotSaved: {
    project: 'paused',
    reason: 'decision',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'tool_failure',
  },
  toolMissing: {
    project: 'paused',
    reason: 'environment',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'verification_failure',
  },
  /** No model could be reached: the next spec would fare no better, and none is to blame. */
  noModel: {
    project: 'paused',
    reason: 'environment',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'unknown',
    audit: 'Project Build Paused',
  },
  finalToolMissing: {
    project: 'paused',
    reason: 'environment',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'verification_failure',
    audit: 'Project Final Quality Gate Environment Blocked',
  },
  /** The user closed the question how to go on with failing final checks. */
  finalDecisionOpen: {
    project: 'paused',
    reason: 'final_checks',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'verification_failure',
  },
  finalChecksFailed: {
    project: 'failed',
    reason: 'final_checks',
    scheduler: 'failed',
    trace: 'failed',
    category: 'verification_failure',
    audit: 'Project Final Checks Failed',
  },
  specsFailed: {
    project: 'failed',
    reason: 'failed',
    scheduler: 'failed',
    trace: 'failed',
    audit: 'Project Build Finished With Failures',
  },
  /** Something ended the build without a word from the user. */
  aborted: {
    project: 'draft',
    scheduler: 'paused',
    trace: 'cancelled',
    category: 'cancelled',
    traceMessage: 'Project run ended before all specifications completed.',
  },
  notStarted: {
    project: 'failed',
    reason: 'failed',
    scheduler: 'failed',
    trace: 'failed',
    audit: 'Project Build Failed To Start',
  },
  unexpected: {
    project: 'failed',
    reason: 'failed',
    scheduler: 'failed',
    trace: 'failed',
    audit: 'Project Scheduler Failed',
  },
} as const satisfies Readonly<Record<string, BuildEnding>>;

export type BuildEndingName = keyof typeof BUILD_ENDINGS;

interface AttemptEnding {
  readonly spec: ProjectSpec['status'];
  /** What is absent stays as the attempt has stored it. */
  readonly assurance?: ProjectSpec['assuranceStatus'];
  readonly item: SchedulerItemStatus;
  readonly audit?: string;
  /** The build ends with the attempt. */
  readonly build?: BuildEndingName;
}

/** Every way in which one attempt to build a spec ends. */
export const ATTEMPT_ENDINGS = {
  built: { spec: 'done', item: 'done', audit: 'Project Spec Build Completed' },
  paused: {
    spec: 'paused',
    assurance: 'implementing',
    item: 'cancelled',
    audit: 'Project Spec Build Cancelled',
  },
  /** Nothing was kept to go on from. */
  cancelled: {
    spec: 'queued',
    assurance: 'not_started',
    item: 'cancelled',
    audit: 'Project Spec Build Cancelled',
  },
  sessionsUsed: {
    spec: 'paused',
    item: 'cancelled',
    audit: 'Project Spec Paused At Checkpoint',
    build: 'sessionsUsed',
  },
  checkpointUnusable: {
    spec: 'paused',
    item: 'cancelled',
    audit: 'Project Spec Checkpoint Requires Direction',
    build: 'checkpointUnusable',
  },
  checkpointNotSaved: {
    spec: 'paused',
    item: 'cancelled',
    audit: 'Project Spec Checkpoint Persistence Failed',
    build: 'checkpointNotSaved',
  },
  toolMissing: {
    spec: 'paused',
    assurance: 'blocked',
    item: 'cancelled',
    audit: 'Project Quality Gate Environment Blocked',
    build: 'toolMissing',
  },
  noModel: { spec: 'paused', item: 'cancelled', build: 'noModel' },
  prerequisiteMissing: {
    spec: 'failed',
    assurance: 'blocked',
    item: 'failed',
    audit: 'Project Spec Blocked By Dependency',
  },
  /** It runs again in the same build, after the others. */
  triedAgain: { spec: 'queued', item: 'queued', audit: 'Project Spec Auto-Retry Scheduled' },
  failed: { spec: 'failed', item: 'failed', audit: 'Project Spec Build Failed' },
} as const satisfies Readonly<Record<string, AttemptEnding>>;

export type AttemptEndingName = keyof typeof ATTEMPT_ENDINGS;

/** The build that ends, or of which a part does. */
export interface TracedBuild {
  readonly projectId: string;
  readonly traceRunId: string;
}

interface EndingFacts {
  /** For the user: stays with the spec, or with the project. */
  readonly message: string | null;
  /** What the audit says beside the ids. */
  readonly facts?: Readonly<Record<string, unknown>>;
  readonly category?: AgentFailureCategory;
}

/**
 * Writes how an attempt ended, and the build with it where it does: all of it or nothing. A process
 * that dies here leaves no spec that says one thing and a project that says another.
 */
export function endAttempt(
  build: TracedBuild,
  specId: string,
  name: AttemptEndingName,
  { builtHash, ...end }: EndingFacts & { readonly builtHash?: string },
): void {
  const ending: AttemptEnding = ATTEMPT_ENDINGS[name];
  const { projectId } = build;
  const [spec, project] = withTransaction(() => {
    if (ending.assurance) {
      projectSpecRepo.updateAssurance(specId, { assuranceStatus: ending.assurance });
    }
    const time = now();
    getDb().update(
      projectSchedulerItems,
      { projectId, specId },
      {
        status: ending.item,
        completedAt: ending.item === 'queued' ? null : time,
        updatedAt: time,
      },
    );
    return [
      storeSpecStatus(specId, ending.spec, end.message, builtHash),
      ending.build ? storeBuildEnding(build, ending.build, end) : null,
    ] as const;
  });
  publishSpec(spec);
  publishProject(project);
  const newValue = { projectId, specId, ...end.facts };
  if (ending.audit) recordAudit({ action: ending.audit, newValue });
  if (ending.build) auditBuildEnding(build, ending.build, end);
}

/** Writes how a build ended: the project, its scheduling run and its trace, all or nothing. */
export function endBuild(build: TracedBuild, name: BuildEndingName, end: EndingFacts): void {
  publishProject(withTransaction(() => storeBuildEnding(build, name, end)));
  auditBuildEnding(build, name, end);
}

function storeBuildEnding(
  { projectId, traceRunId }: TracedBuild,
  name: BuildEndingName,
  { message, category }: EndingFacts,
): Project | null {
  const ending: BuildEnding = BUILD_ENDINGS[name];
  getDb().update(
    projectSchedulerRuns,
    { projectId },
    { status: ending.scheduler, updatedAt: now() },
  );
  const failure = {
    category: category ?? ending.category ?? 'unknown',
    message: ending.traceMessage ?? message ?? 'The build ended.',
  };
  agentRunObservatoryService.finishRun(
    traceRunId,
    ending.trace,
    ending.trace === 'completed' ? undefined : failure,
  );
  return storeProjectStatus(projectId, ending.project, ending.reason, message);
}

function auditBuildEnding(
  { projectId }: TracedBuild,
  name: BuildEndingName,
  { facts }: EndingFacts,
): void {
  const { audit }: BuildEnding = BUILD_ENDINGS[name];
  if (audit) recordAudit({ action: audit, newValue: { projectId, ...facts } });
}
