/*
 * Carries one chat request from admission to its ending. It checks the task, takes the lock on the
 * folder, gathers providers, skill, files and view into a context and a goal, takes a snapshot and
 * then runs the coding loop over several sessions. The stream receives progress throughout, and
 * the controller's signal reaches the waiting, the file handling and the agent. Errors from these
 * stages become an ending, so the caller has one result to emit.
 */
import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';

import { withoutLogin } from '#shared/git/remote-address';
import type { Task } from '#shared/records/task';
import type { StepContext } from '#shared/workflow/step-context';

import { recordAudit } from '../../audit/audit';
import { taskRepo } from '../../database/repos/task-repo';
import {
  markWorkspaceChangedSince,
  verifiedWorkspaceSnapshot,
} from '../../records/workspace-verification';
import { getSettings } from '../../settings/settings';
import { createSkillRuntime } from '../../skills/skill-runtime';
import { isActive } from '../../engine/live-task';
import { describeHolder } from '../../tasks/folder-holder';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { lockOwner, workspaceLockService } from '../../tasks/workspace-lock-service';
import { failIfStopped } from '../../step-kit/run-turn';
import { refuseMissingFolder } from '../../workspaces/files/missing-folder';
import { agentPermissionPolicy } from '../guard/run-policy';
import { runAgenticCodingWithContinuation } from '../session/continuation';
import { AgentVerificationError } from '../session/errors';
import { answerWithChecks } from '../session/known-checks';
import { beginAnswer } from './chat-history';
import { buildStandaloneGoal } from './goal';
import { describeUserView } from './user-view';
import type { Emit } from './progress-stream';
import {
  type AgentInstruction,
  chosenModel,
  requestContext,
  type RequestProviders,
  requestProviders,
  RequestRefusal,
} from './request';
import { bringRequestFiles } from './request-files';
import {
  invokedSkillSection,
  resolveSkillInvocation,
  type SkillInvocation,
} from './skill-invocation';
import { takeSnapshot } from './take-snapshot';
import { doneEnding, type Ending, failedEnding, VibeContinuationLimitError } from './vibe-ending';
import type { VibeStream } from './vibe-stream';

/**
 * One request gets at most 8 sessions of 40 turns, 320 turns in all.
 */
const MAX_TURNS_PER_SESSION = 40;
const MAX_SESSIONS_PER_REQUEST = 8;

const WORKFLOW = {
  id: 'standalone-vibe-agentic',
  name: 'Standalone Vibe Agentic Coding',
  description: 'Code-window Vibe session that runs only the Agentic Coding loop.',
};

/**
 * Lets the coding agent work on one request in the folder of a task, and answers how it ended. It
 * never fails, and whatever the agent has written stays.
 */
export async function runVibeSession(
  taskId: string,
  request: AgentInstruction,
  stream: VibeStream,
  controller: AbortController,
): Promise<Ending> {
  // Does nothing until the lock is held, so the finally block can call it even when admission or
  // the waiting failed.
  let unlock = () => {};
  try {
    const task = admit(taskId, request);
    const workspaceDir = effectiveWorkspaceDir(taskId);
    // The lock comes before the folder is checked, created or read, so no other holder changes it
    // in between.
    unlock = await lock(workspaceDir, taskId, stream.emit, controller.signal);
    await refuseMissingFolder(taskId);
    await mkdir(workspaceDir, { recursive: true });
    const { context, goal } = await prepare(task, workspaceDir, request, stream, controller);
    // A cancel during the preparation ends here, before a snapshot is taken.
    failIfStopped(context);
    await takeSnapshot(context, stream.emit);
    // Runs after the snapshot, so the logs handed to the chat already contain the snapshot's
    // entry.
    beginAnswer(taskId, stream.latest()?.logs);
    // Taking the snapshot can last a while, so a cancel in that time is caught before the agent
    // starts.
    failIfStopped(context);
    return doneEnding(await code(context, goal, request, stream.emit));
  } catch (error) {
    return failedEnding(error, taskId, controller.signal.aborted);
  } finally {
    // The promise settles only after this, so the folder is free by the time the caller can
    // announce the ending.
    unlock();
  }
}

function admit(taskId: string, { instruction, attachments = [] }: AgentInstruction): Task {
  const task = taskRepo.get(taskId);
  if (!task) throw new RequestRefusal(`Task not found: ${taskId}`);
  if (isActive(task)) {
    throw new RequestRefusal(
      'Wait for the current workflow run to finish before vibing on this task.',
      'Waiting',
    );
  }
  // Blank text is enough when something is attached; wishOf later supplies a wish for that case.
  if (instruction.trim() || attachments.length > 0) return task;
  throw new RequestRefusal('Describe what you want changed or attach a file.');
}

/** Waits for other work in the folder, as tasks do. A project's build can take hours, and be paused. */
function lock(
  workspaceDir: string,
  taskId: string,
  emit: Emit,
  signal: AbortSignal,
): Promise<() => void> {
  // The owner is named after the task, which lets others that wait for the folder say who holds
  // it.
  const owner = lockOwner.vibe(taskId);
  return workspaceLockService.acquireWhenFree(workspaceDir, owner, signal, (holder) => {
    // The owner name for an empty id serves as the prefix that all project holders share. Such a
    // holder is refused instead of waited for; any other holder only leads to a waiting message.
    if (holder.startsWith(lockOwner.project(''))) {
      throw new RequestRefusal(
        'Orvane is building this project.',
        'Busy',
        'Vibe is available again when the build pauses or finishes. Pause the build to make changes now.',
      );
    }
    const title = `Waiting for ${describeHolder(holder)} in this folder.`;
    emit('running', title, 'status', 'This goes on by itself.', { currentPhase: 'Waiting' });
  });
}

/** Gathers what the agent works with. */
async function prepare(
  task: Task,
  workspaceDir: string,
  request: AgentInstruction,
  { emit, logger }: VibeStream,
  controller: AbortController,
): Promise<{ context: StepContext; goal: string }> {
  const instruction = request.instruction.trim();
  const invocation = resolveSkillInvocation(instruction, workspaceDir);
  // Refuses when no provider fits, before any file is brought into the workspace.
  let providers = requestProviders('project_build', task, request);
  if (invocation) {
    // A model chosen in the request or the task wins over the one the skill names.
    if (!chosenModel(task, request)) providers = preferSkillModel(providers, invocation, emit);
    const { skill, args } = invocation;
    emit('running', `Using skill /${skill.name}`, 'tool', args ? `arguments: ${args}` : null, {
      currentPhase: 'Starting',
    });
  }
  recordAudit({ action: 'Task Vibe Agentic Run', newValue: { taskId: task.id, instruction } });
  emit('running', 'Preparing standalone coding session.', 'status', basename(workspaceDir), {
    currentPhase: 'Preparing',
    progress: 5,
  });

  // The files are prepared for the first provider, so the order of the providers must be settled
  // by now.
  const { attachments, attachmentSummary, records, files, image } = await bringRequestFiles({
    taskId: task.id,
    workspaceDir,
    instruction,
    sent: request.attachments ?? [],
    provider: providers[0],
    emit,
    signal: controller.signal,
  });
  // Only these two settings go into the context, read once per request, so a later change does not
  // reach a session that is under way.
  const { maxRepairAttempts, maxContextTokens } = getSettings();
  const context = requestContext('vibe', WORKFLOW, controller, {
    task,
    workspaceDir,
    providers,
    settings: { maxRepairAttempts, maxContextTokens },
    log: logger,
    skills: createSkillRuntime({
      workspaceRoot: workspaceDir,
      preActivated: invocation ? [invocation.skill.name] : [],
    }),
    bag: {
      input: {
        message: instruction,
        files,
        image,
        attachments: records,
        attachmentSummary,
        params: {},
      },
      prompt: instruction,
      attachments,
      attachmentSummary,
      results: {},
      ...(task.repositoryUrl && { repositoryUrl: withoutLogin(task.repositoryUrl) }),
    },
  });
  const section = invocation ? invokedSkillSection(invocation) : '';
  // Needs the finished context, because it masks with the context's redact function and reads the
  // policy of its first provider.
  const userView = await describeUserView(context, request.view);
  return {
    context,
    goal: buildStandaloneGoal(task, wishOf(instruction, invocation), files, section, userView),
  };
}

function wishOf(instruction: string, invocation: SkillInvocation | null): string {
  // An empty instruction gets here only with attachments, so the default speaks of the files.
  if (!invocation) return instruction || 'Use the attached files to improve the project.';
  // For "/code-review src" the wish is just "src", as the skill's own text goes into the goal
  // separately. Without arguments the wish names the skill.
  return invocation.args || `Apply the skill "${invocation.skill.name}" to this workspace.`;
}

/** Puts the agent first that has the model which the skill was written for. */
function preferSkillModel(
  providers: RequestProviders,
  { skill: { model } }: SkillInvocation,
  emit: Emit,
): RequestProviders {
  if (!model) return providers;
  // The first match in the given order wins, so the selected agent keeps its place if it offers
  // the model itself.
  const fitting = providers.find((each) => each.model === model || each.models.includes(model));
  // The match is copied with the model set, and the original is filtered out by identity so that
  // it does not appear twice. With agents A, B and C where B fits, the order becomes B, A, C.
  if (fitting) return [{ ...fitting, model }, ...providers.filter((each) => each !== fitting)];
  const title = `The skill prefers ${model}, which no configured agent offers; using the selected agent.`;
  emit('running', title, 'warning', null, { currentPhase: 'Starting' });
  return providers;
}

/** Answers what the agent says it has done. */
async function code(
  ctx: StepContext,
  goal: string,
  { approvalMode }: AgentInstruction,
  emit: Emit,
): Promise<string> {
  const { workspaceDir } = ctx;
  const policy = agentPermissionPolicy({ providerId: ctx.providers[0]?.id, approvalMode });
  emit(
    'running',
    'Standalone agent ready.',
    'status',
    'Running only the Agentic Coding loop; no workflow steps are queued.',
    { currentPhase: 'Coding', progress: 18 },
  );
  // Taken before the agent can write, as the state that the finally block compares with.
  const verified = await verifiedWorkspaceSnapshot(workspaceDir);
  try {
    const { result } = await runAgenticCodingWithContinuation({
      ctx,
      goal,
      policy,
      workspaceRoot: workspaceDir,
      maxTurnsPerSession: MAX_TURNS_PER_SESSION,
      maxSessions: MAX_SESSIONS_PER_REQUEST,
      isCancelled: ctx.isCancelled,
      // Builds the error for a request that uses up its sessions; its message tells the user how
      // much was kept.
      onSessionLimit: ({ sessions, durableChanges }) =>
        new VibeContinuationLimitError(sessions, durableChanges),
      // Progress grows by 8 per session from 18: session 2 shows 34 and session 8 shows 82.
      onContinue({ session, maxSessions, durableChanges }) {
        emit(
          'running',
          `Still working — continuing in session ${session} of ${maxSessions}`,
          'status',
          `${durableChanges} file change(s) from the last session were kept. The agent is carrying on from them rather than starting over.`,
          { currentPhase: 'Coding', progress: Math.min(90, 18 + 8 * session) },
        );
      },
    });
    return answerWithChecks(result);
  } catch (error) {
    // It may have failed before the agent began: whoever asked decides what that means.
    if (!(error instanceof AgentVerificationError) || !error.summary) throw error;
    // The agent finished and summed up its work, but a check fails. That counts as an answer, so
    // the request ends as done, with the failing command named below the summary.
    return `${error.summary}\n\n\`${error.command}\` still fails.`;
  } finally {
    // Runs after failures too, since edits stay in the folder. Its own error is dropped so that it
    // cannot replace the answer or the error on its way out.
    await markWorkspaceChangedSince(workspaceDir, verified).catch(() => undefined);
  }
}
