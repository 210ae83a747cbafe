/*
 * Lets the agent rework what a task has made, once the task is no longer active, and reports each
 * step to the windows. A request passes the checks, takes the lock on the project folder, and then
 * runs the agent on that folder. Refusals, up to the preparing of the stored attachments, reach
 * the caller as errors; whatever goes wrong after that becomes a final state with the status
 * "failed". The work hands back its last entry without sending it, so that the folder is free
 * before anyone hears of the end.
 */
import { existsSync } from 'node:fs';
import { basename } from 'node:path';

import { messageOf } from '#shared/errors';
import { IPC_EVENTS } from '#shared/channels';
import type { TaskRefineState } from '#shared/records/chat-coding';
import type { Task } from '#shared/records/task';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { recordAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { taskRepo } from '../../database/repos/task-repo';
import { knowledgeService } from '../../knowledge/knowledge-service';
import { getSettings } from '../../settings/settings';
import { prepareTaskAttachments } from '../../tasks/attachments/task-attachments';
import { isActive } from '../../engine/live-task';
import { describeHolder } from '../../tasks/folder-holder';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import {
  lockOwner,
  WorkspaceLockedError,
  workspaceLockService,
} from '../../tasks/workspace-lock-service';
import { resolveProjectRoot } from '../../workspaces/run/project-folder';
import { agentPermissionPolicy } from '../guard/run-policy';
import { runAgenticCoding } from '../session/agentic-coder';
import { createProgressStream, type Emit, parseLogMessage } from './progress-stream';
import { type AgentInstruction, requestContext, requestProviders } from './request';
import { mergeByName } from './request-files';
import { takeSnapshot } from './take-snapshot';

const MAX_TURNS = 20;
/**
 * Older entries drop out of the state, and out of its log lines too, as both come from the same
 * list.
 */
const SHOWN_ENTRIES = 80;

const log = createLogger('refine-service');

/** What each kind of entry says of the work as a whole. */
const STANDINGS: Readonly<Record<string, readonly [currentPhase: string, progress: number]>> = {
  thought: ['AI Thinking', 40],
  tool: ['Using Tool', 60],
  edit: ['Editing Files', 70],
  command: ['Running Command', 80],
  success: ['Success', 95],
};
/**
 * For kinds without a row, such as "status" or "error". The progress follows the latest entry
 * alone, so it can fall: a thought after an edit goes from 70 to 40.
 */
const OTHER_STANDING = ['Agentic Coding', 50] as const;

export const refineService = {
  /** Lets the agent change what a finished task has made, and answers when it is done. */
  async refine(taskId: string, request: AgentInstruction): Promise<TaskRefineState> {
    const task = admit(taskId);
    const instruction = request.instruction.trim();
    if (!instruction) throw new Error('Describe what you want changed or fixed.');
    const workspaceDir = effectiveWorkspaceDir(taskId);
    if (!existsSync(workspaceDir)) throw new Error('This task has no workspace to refine.');
    // The lock and the agent both use this folder, which need not be the task's workspace folder
    // itself. Two tasks with the same project root therefore exclude each other.
    const projectRoot = resolveProjectRoot(workspaceDir);
    const emit = createProgressStream(taskId, {
      shown: SHOWN_ENTRIES,
      standing(kind) {
        const [currentPhase, progress] = STANDINGS[kind] ?? OTHER_STANDING;
        return { currentPhase, progress };
      },
    });
    // There is no await before this line, so a second call cannot slip in between the checks and
    // the lock. Whatever can throw after it belongs inside the try, or the folder would stay
    // locked.
    const unlock = lock(projectRoot, taskId);
    let ending: Parameters<Emit>;
    try {
      ending = await work(task, projectRoot, { ...request, instruction }, emit);
    } finally {
      unlock();
    }
    // Sent after the unlock, so a window that reacts by starting the next request finds the folder
    // free.
    return emit(...ending);
  },
};

function admit(taskId: string): Task {
  const task = taskRepo.get(taskId);
  if (!task) throw new Error(`Task not found: ${taskId}`);
  if (!isActive(task)) return task;
  throw new Error('Wait for the current run to finish before vibing on this task.');
}

function lock(projectRoot: string, taskId: string): () => void {
  try {
    return workspaceLockService.acquire(projectRoot, lockOwner.refine(taskId));
  } catch (error) {
    // Only a folder in use is put into words for the user, with the original error as the cause.
    // Other errors pass unchanged.
    if (!(error instanceof WorkspaceLockedError)) throw error;
    const holder = describeHolder(error.owner);
    throw new Error(`Its folder is in use by ${holder}. Try again when that is done.`, {
      cause: error,
    });
  }
}

async function work(
  task: Task,
  projectRoot: string,
  request: AgentInstruction,
  emit: Emit,
): Promise<Parameters<Emit>> {
  const { id: taskId } = task;
  const { instruction } = request;
  // Stands outside the try below: without a provider the caller gets an error, not a failed state,
  // and refine still releases the folder.
  const providers = requestProviders('automation', task, request);
  log.info('Refine started', { taskId, instruction });
  recordAudit({ action: 'Task Refined', newValue: { taskId, instruction } });
  // The extra values replace those of the kind "tool", so the work starts at 8 percent and not at
  // 60.
  emit('running', `Reading the project at ${basename(projectRoot)}...`, 'tool', null, {
    currentPhase: 'Inspecting project',
    progress: 8,
  });
  const stored = await prepareTaskAttachments(taskId);
  try {
    const context = requestContext('refine', workflowOf(task), new AbortController(), {
      task,
      workspaceDir: projectRoot,
      providers,
      settings: getSettings(),
      log: refineLogger(emit),
      bag: {
        input: {
          message: instruction,
          files: [],
          image: null,
          attachments: [],
          attachmentSummary: 'No attachments.',
          params: {},
        },
        prompt: instruction,
        attachments: mergeByName(stored.attachments, request.attachments ?? []),
        attachmentSummary: stored.summary,
        results: {},
      },
    });
    // Has to come before the agent runs, or the snapshot would already hold its changes.
    await takeSnapshot(context, emit);
    // The policy is made for the first of the providers.
    const { id: providerId } = providers[0];
    const policy = agentPermissionPolicy({ providerId, approvalMode: request.approvalMode });
    const options = { intent: 'implementation' };
    const { summary } = await runAgenticCoding(context, instruction, MAX_TURNS, policy, options);
    // Still inside the try, so an error while the result is being stored turns the ending into a
    // failed one.
    complete(task, instruction, summary);
    return [
      'done',
      'Done - refinement finished.',
      'success',
      summary,
      { summary, buildOk: true, currentPhase: 'Complete', progress: 100 },
    ];
  } catch (error) {
    // A cancel arrives as an error too and is sorted out first. It ends with the status "failed",
    // but as a plain status entry with the phase "Cancelled".
    if (error instanceof WorkflowCancelledError) {
      log.info('Refine cancelled by user', { taskId });
      const end = { currentPhase: 'Cancelled', progress: 100 };
      return ['failed', 'Refinement cancelled.', 'status', null, end];
    }
    const message = messageOf(error);
    log.error('Refine failed', { taskId, error: message });
    return ['failed', message, 'error', null, { currentPhase: 'Failed', progress: 100 }];
  }
}

/**
 * A task without a workflow gets the id "refine" in its place.
 */
const workflowOf = ({ workflowId }: Task) => ({
  id: workflowId || 'refine',
  name: 'Refine',
  description: 'Code Refinement',
});

/** Writes each line to the application's log too. */
function refineLogger(emit: Emit): StepContext['log'] {
  // The level decides only where the line goes in the application's log. The kind of the entry
  // comes from the line's own tag, or is "status" if it has none.
  const tell = (level: 'info' | 'warn' | 'error') => (line: string) => {
    log[level](line);
    emit('running', ...parseLogMessage(line, 'status'));
  };
  return { info: tell('info'), warn: tell('warn'), error: tell('error'), setActiveStep() {} };
}

/** What the user had mended counts as done, and what worked is worth knowing. */
function complete({ id, name }: Task, instruction: string, summary: string): void {
  knowledgeService.captureLesson(`Request: ${instruction}\nWhat worked: ${summary}`, [name]);
  const updated = taskRepo.update(id, { status: 'COMPLETED', errorMessage: null });
  // Nothing is published when the update gives no task back.
  if (updated) eventBus.publish(IPC_EVENTS.taskUpdated, updated);
}
