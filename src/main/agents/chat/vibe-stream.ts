/*
 * Wraps the progress stream of a task for the chat. Direct entries and the agent's log lines take
 * the same path through emit, which remembers the newest state so that it can be told again later.
 */
import type { TaskRefineState } from '#shared/records/chat-coding';
import type { StepLogger } from '#shared/workflow/step-context';

import { keepProgress } from './chat-history';
import { createProgressStream, type Emit, parseLogMessage } from './progress-stream';

type Status = TaskRefineState['status'];

const SHOWN_ENTRIES = 100;

export interface VibeStream {
  readonly emit: Emit;
  /** What the windows were told last. */
  readonly latest: () => TaskRefineState | undefined;
  /** Shows what the agent logs. */
  readonly logger: StepLogger;
}

/** The progress of one request in a chat. `onEnd` runs before the windows hear of the end. */
export function createVibeStream(
  taskId: string,
  onEnd?: (state: TaskRefineState) => void,
): VibeStream {
  let latest: TaskRefineState | undefined;
  const tell = createProgressStream(taskId, {
    shown: SHOWN_ENTRIES,
    // Derives phase and progress from the kind of entry, the status and the number of entries.
    standing: (kind, status, count) => ({
      currentPhase: phaseFor(kind, status),
      progress: progressFor(count, status),
    }),
    onEnd,
  });
  const emit: Emit = (...entry) => {
    latest = tell(...entry);
    const [status, , kind = ''] = entry;
    // Only edits and commands are saved along the way; other running entries do not trigger a
    // save.
    if (status === 'running' && ['edit', 'command'].includes(kind)) keepProgress(latest);
    return latest;
  };
  // Even a logged error is sent as running, because a log line does not end the request.
  const logAs = (fallbackKind: string) => (message: string) =>
    void emit('running', ...parseLogMessage(message, fallbackKind));
  return {
    emit,
    latest: () => latest,
    logger: {
      info: logAs('status'),
      warn: logAs('warning'),
      error: logAs('error'),
      setActiveStep() {},
    },
  };
}

const PHASES: Readonly<Record<string, string>> = {
  edit: 'Editing',
  command: 'Running commands',
  tool: 'Inspecting',
  thought: 'Thinking',
  model: 'Thinking',
};

export function phaseFor(kind: string, status: Status): string {
  if (status === 'running') return PHASES[kind] ?? 'Coding';
  return status === 'done' ? 'Complete' : 'Failed';
}

/**
 * Five entries give 33. From 26 entries on it stays at 94, and only an ended request shows 100.
 */
export const progressFor = (count: number, status: Status): number =>
  status === 'running' ? Math.min(94, 18 + 3 * count) : 100;
