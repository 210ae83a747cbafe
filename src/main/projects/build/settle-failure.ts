/*
 * Turns the error of a failed attempt into the next step of the build and records the outcome in
 * the stream, the trace and the spec. The reasons are tried in a fixed order: a pause by the user,
 * a cause that stops the whole build, one automatic retry, a question to the user, and at last a
 * recorded failure. build.retried limits the automatic retries, lastSpecFailures keeps the text of
 * the latest failure, and cancellations carries a wish to stop. Stored data is touched only after
 * unlessProcessEnds has been awaited, and that wait is repeated after long steps.
 */
import { serviceName } from '#shared/ai/provider-label';
import type { Project, ProjectSpec } from '#shared/records/project';
import { messageOf } from '#shared/errors';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import { agentRequestService } from '../../agents/requests/agent-request-service';
import { AgentCheckpointPersistenceError, AgentStalledError } from '../../agents/session/errors';
import { createLogger } from '../../core/logger';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { NoAnswerError } from '../../providers/gateway/attempt-failure';
import { RateLimitError } from '../../providers/gateway/rate-limit';
import {
  ProjectQualityGateError,
  SpecCheckpointCorruptError,
  SpecCheckpointDivergedError,
  SpecContinuationLimitError,
} from '../build-errors';
import { cancellations, lastSpecFailures, MAX_SPEC_DECISIONS } from '../build-registry';
import { specCheckpointService } from '../checkpoints/spec-checkpoint-service';
import { isEnvironmentOnlyFailure } from '../quality/gate-failures';
import { projectLargeScheduler } from '../specs/project-large-scheduler';
import { markSpec, updateSpecAssurance } from '../specs/spec-status';
import {
  type BuildFailure,
  isAutoRetryable,
  presentSpecBuildFailure,
  priorFailureText,
  traceFailureCategory,
} from '../texts/build-failure';
import { type Build, isPausing, traceBuild } from './build';
import { type AttemptEndingName, endAttempt } from './endings';
import { unlessProcessEnds } from './process-end';
import type { SpecStream } from './spec-stream';

const log = createLogger('project-build');

/** An attempt that did not build its spec. */
export interface FailedAttempt {
  readonly project: Project;
  readonly spec: ProjectSpec;
  readonly stream: SpecStream;
  /**
   * Milliseconds as Date.now() gives them; the trace entries subtract it to get their duration.
   */
  readonly startedAt: number;
  /** How often the user was asked about this spec in this build. */
  readonly decisions: number;
}

/**
 * What the build does next: another spec, the same one again after the others, its end, or nothing,
 * because it has ended with the attempt.
 */
export type NextStep =
  | { readonly next: 'other' | 'leave' | 'ended' }
  | { readonly next: 'again'; readonly isDecision: boolean }
  | { readonly next: 'failed'; readonly category: ReturnType<typeof traceFailureCategory> };

/** Decides what becomes of a spec whose attempt failed. The first reason that fits counts. */
export async function settleFailure(
  build: Build,
  attempt: FailedAttempt,
  error: unknown,
): Promise<NextStep> {
  await unlessProcessEnds();
  // Checked before the error is examined, so a failure that arrives during a pause neither uses up
  // the automatic retry nor raises a question.
  if (error instanceof WorkflowCancelledError || isPausing(build)) {
    return leaveAtCheckpoint(build, attempt);
  }
  const pause = await pauseFor(build, attempt, error);
  if (pause) {
    attempt.stream.emit('failed', pause.title, 'warning', pause.message);
    // The pause is passed on whole, because it holds both the message and the facts of the ending.
    // Returning ended tells the caller that the build already has its ending.
    endAttempt(build, attempt.spec.id, pause.ending, pause);
    return { next: 'ended' };
  }
  // Reached only when the build can go on. It must precede the retry so that the next attempt does
  // not inherit a half-finished assurance status.
  clearUndecided(attempt.spec);
  return retryOrAsk(build, attempt, error);
}

async function leaveAtCheckpoint(
  build: Build,
  { project, spec, stream, startedAt }: FailedAttempt,
): Promise<NextStep> {
  const { id: specId, title } = spec;
  // The checkpoint is marked before anything is announced, because its resulting status decides
  // the ending: paused when it is resumable, cancelled when it is not or when there is none.
  const checkpoint = await specCheckpointService.markResumable(
    { specId, workspaceRoot: project.workspaceRoot },
    'The user paused this specification. Resume from the existing workspace and completed actions.',
    'implementing',
  );
  // Awaited a second time because marking the checkpoint took time.
  await unlessProcessEnds();
  stream.emit('failed', 'Build cancelled.', 'error');
  if (checkpoint?.status === 'resumable') {
    endAttempt(build, specId, 'paused', {
      message:
        'Paused safely at a durable checkpoint. Resume to continue from the existing workspace.',
    });
  } else {
    endAttempt(build, specId, 'cancelled', { message: null });
  }
  traceBuild(build, {
    category: 'spec',
    name: `${title} cancelled`,
    status: 'error',
    parentId: stream.traceId,
    specId,
    durationMs: Date.now() - startedAt,
    attributes: { category: 'cancelled' },
  });
  return { next: 'leave' };
}

interface Pause {
  readonly ending: AttemptEndingName;
  readonly title: string;
  readonly message: string;
  readonly facts?: Readonly<Record<string, unknown>>;
}

/** Why nothing can be built before the user has done something; null when other specs can be. */
async function pauseFor(
  build: Build,
  { project, spec, stream, startedAt }: FailedAttempt,
  error: unknown,
): Promise<Pause | null> {
  // Marks what the attempt has done as resumable. Only the case of used-up sessions looks at the
  // result; the others pause the build whether or not a checkpoint came back.
  const keepWork = (summary: string) =>
    specCheckpointService.markResumable(
      { specId: spec.id, workspaceRoot: project.workspaceRoot },
      summary,
      'implementing',
    );

  if (error instanceof SpecContinuationLimitError) {
    const { sessions, durableFiles } = error;
    // Uses || so that an empty model name is replaced too, not just a missing one.
    const model = build.agents.providers[0].model || 'The selected model';
    // May give nothing, and then the message mentions only retained progress and checkpointId is
    // null. With 3 sessions and 7 files, both numbers go into the summary, the trace and the
    // facts, while the shorter message names only the sessions.
    const checkpoint = await keepWork(
      `${model} completed ${sessions} bounded sessions and retained ${durableFiles} durable file change(s).`,
    );
    const facts = { sessions, durableFiles };
    traceBuild(build, {
      category: 'spec',
      name: 'Specification paused at durable checkpoint',
      parentId: stream.traceId,
      specId: spec.id,
      durationMs: Date.now() - startedAt,
      attributes: facts,
    });
    return {
      ending: 'sessionsUsed',
      title: 'Implementation paused at a durable checkpoint',
      message: checkpoint
        ? `Progress is safely checkpointed after ${sessions} sessions and ${durableFiles} durable file change(s). Resume this specification to continue without replaying completed writes.`
        : `Progress was retained after ${sessions} sessions. Resume this specification to continue.`,
      facts: { checkpointId: checkpoint?.id ?? null, ...facts },
    };
  }
  // Does not call keepWork, since the checkpoint itself is the trouble and marking it resumable
  // would hide that. The same goes for a checkpoint that could not be saved, in the next case.
  if (error instanceof SpecCheckpointDivergedError || error instanceof SpecCheckpointCorruptError) {
    return {
      ending: 'checkpointUnusable',
      title:
        error instanceof SpecCheckpointDivergedError
          ? 'Workspace changes need your direction'
          : 'Saved checkpoint cannot be trusted',
      message: error.message,
      facts: { code: error.code },
    };
  }
  if (error instanceof AgentCheckpointPersistenceError) {
    return {
      ending: 'checkpointNotSaved',
      title: 'Could not save the durable checkpoint',
      message: `${error.message} Orvane stopped immediately and left every file untouched after the failed checkpoint. Review the workspace, then resume with an explicit checkpoint decision.`,
      facts: { code: error.code },
    };
  }
  // Another spec would meet the same silence, so the whole build pauses. A NoAnswerError brings
  // advice for the user, which is shown in place of its message.
  if (error instanceof NoAnswerError || error instanceof RateLimitError) {
    await keepWork('No model has answered.');
    const message = error instanceof NoAnswerError ? error.advice : error.message;
    return { ending: 'noModel', title: 'No AI model answers', message };
  }
  // Applies only when the environment alone is to blame. Other quality gate failures fall through
  // to null and are retried or put to the user.
  if (error instanceof ProjectQualityGateError && isEnvironmentOnlyFailure(error.result)) {
    await keepWork('A tool that proves the work is missing.');
    return {
      ending: 'toolMissing',
      title: 'Verification environment needs attention',
      message: error.message,
      facts: { runId: error.result.runId },
    };
  }
  return null;
}

/** An attempt that broke off has found out nothing about the spec. */
function clearUndecided({ id }: ProjectSpec): void {
  // Read from the database because the spec in the attempt may date from before it ran. Any status
  // other than these two is kept, and a spec that no longer exists is left alone.
  const standing = projectSpecRepo.get(id)?.assuranceStatus;
  if (standing !== 'implementing' && standing !== 'awaiting_verification') return;
  updateSpecAssurance(id, { assuranceStatus: 'not_started', assuranceResult: null });
}

async function retryOrAsk(build: Build, attempt: FailedAttempt, error: unknown): Promise<NextStep> {
  const { spec, stream } = attempt;
  const { id: specId, title } = spec;
  const failure = presentSpecBuildFailure(error, agentOf(build));
  const category = traceFailureCategory(error);
  const { code } = failure;
  // The user has just ended the session: the same again is not what they want.
  const isEndedByUser = error instanceof AgentStalledError && error.isEndedByUser;
  // The first failure of a retryable category sends the spec to the back of the queue without a
  // question. If it fails again in the same build, retried already holds its id and the user is
  // asked.
  if (!build.retried.has(specId) && isAutoRetryable(category) && !isEndedByUser) {
    build.retried.add(specId);
    // Kept for the next attempt, which is to learn from it what went wrong.
    lastSpecFailures.set(specId, priorFailureText(failure));
    endAttempt(build, specId, 'triedAgain', {
      message: `Retrying automatically after the other specs: ${failure.title}.`,
      facts: { code },
    });
    stream.emit(
      'running',
      `Will retry ${title} automatically`,
      'warning',
      `${failure.title}. It runs again after the other specs, told exactly what went wrong.`,
      { progress: 100 },
    );
    traceBuild(build, {
      category: 'spec',
      name: 'Specification scheduled for automatic retry',
      parentId: stream.traceId,
      specId,
      attributes: { category, code },
    });
    // isDecision separates this automatic repeat from one the user asked for, which returns true
    // further down.
    return { next: 'again', isDecision: false };
  }
  // Once the user has been asked MAX_SPEC_DECISIONS times about this spec, it is recorded as
  // failed without another question.
  const isAsked = attempt.decisions < MAX_SPEC_DECISIONS && !isPausing(build);
  const decision = isAsked ? await ask(build, attempt, failure) : null;
  // An answer can take long, so the wait is repeated before anything is written.
  await unlessProcessEnds();
  if (decision?.choice === 'retry') {
    const { text } = decision;
    // An empty note stays an empty string, so nothing is appended. A note such as "Keep the old
    // API" follows the failure text after a blank line.
    const direction = text && `\n\nDirection from the person you are working for: ${text}`;
    lastSpecFailures.set(specId, priorFailureText(failure) + direction);
    // The stored status and the scheduler both have to say queued, or they would disagree about
    // whether the spec is still to be built.
    markSpec(specId, 'queued', `Trying again at your request: ${failure.title}.`);
    projectLargeScheduler.mark(build.projectId, specId, 'queued');
    stream.emit('running', `Trying ${title} again`, 'status', text || failure.title, {
      progress: 100,
    });
    return { next: 'again', isDecision: true };
  }
  // Only registers the wish to stop. The spec is still recorded as failed below, as it is after
  // continue, after no answer and when no question was asked.
  if (decision?.choice === 'stop') cancellations.add(build.projectId);
  recordFailure(build, attempt, error, failure);
  return { next: 'failed', category };
}

const agentOf = ({ agents }: Build) => {
  const [agent] = agents.providers;
  return { name: serviceName(agent), model: agent.model };
};

/**
 * retryOrAsk compares these ids as plain strings. Only retry and stop are looked for; continue
 * matches neither and so leads to the recorded failure.
 */
const DECISIONS = [
  {
    id: 'retry',
    label: 'Try again',
    description: 'Build this spec again. Add a note below to tell the agent what to change.',
  },
  {
    id: 'continue',
    label: 'Continue with the other specs',
    description: 'Leave this spec failed for now and build the rest. Specs that depend on it wait.',
  },
  {
    id: 'stop',
    label: 'Stop the build',
    description: 'End here. Everything built so far is kept; Retry later.',
  },
];

async function ask(
  { controller }: Build,
  { project, spec, stream }: FailedAttempt,
  failure: BuildFailure,
): Promise<{ readonly choice: string | undefined; readonly text: string } | null> {
  stream.emit(
    'running',
    `${spec.title} still fails — waiting for your decision`,
    'warning',
    priorFailureText(failure),
    { progress: 100 },
  );
  try {
    // The detail passes through a Set so that a failure whose title equals its text is not shown
    // twice. The signal ties the question to the controller of this build.
    const { status, choices, text } = await agentRequestService.askQuestion({
      scopeId: spec.id,
      surface: 'project',
      context: `${project.name} · ${spec.title}`,
      question: `“${spec.title}” still fails after repair. How should the build continue?`,
      detail: [...new Set([failure.title, failure.detail ?? failure.message])].join('\n\n'),
      options: DECISIONS,
      allowFreeText: true,
      timeoutMs: 0,
      signal: controller.signal,
    });
    if (status !== 'answered') return null;
    // A note without a choice counts as a wish to retry. With neither, the choice is undefined and
    // the spec fails.
    return { choice: choices[0]?.id ?? (text ? 'retry' : undefined), text };
  } catch (error) {
    // A question that cannot be asked is treated like one without an answer, so the original
    // failure is still recorded instead of being replaced by this error.
    log.warn('A question about a failed spec could not be asked', { error });
    return null;
  }
}

function recordFailure(
  build: Build,
  { spec, stream, startedAt }: FailedAttempt,
  error: unknown,
  failure: BuildFailure,
): void {
  const { projectId } = build;
  const { id: specId } = spec;
  const { code, title, detail, message } = failure;
  const category = traceFailureCategory(error);
  // Overwrites the text of an earlier attempt, including any direction the user gave for it.
  lastSpecFailures.set(specId, priorFailureText(failure));
  log.error('Spec build failed', { projectId, specId, error: messageOf(error), code });
  stream.emit('failed', title, 'error', detail ?? null);
  endAttempt(build, specId, 'failed', { message, facts: { code } });
  // Translates failure categories into trace categories. One that is not listed, such as
  // dependency_blocked, is filed under spec.
  const categories: Readonly<Record<string, string>> = {
    verification_failure: 'verification',
    policy_denial: 'policy',
  };
  traceBuild(build, {
    category: categories[category] ?? 'spec',
    name: title,
    status: category === 'policy_denial' ? 'blocked' : 'error',
    parentId: stream.traceId,
    specId,
    durationMs: Date.now() - startedAt,
    attributes: { category, code },
  });
}
