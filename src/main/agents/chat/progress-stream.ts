import { parseAgentLogLine } from '#shared/agent/log-line';
import { IPC_EVENTS } from '#shared/channels';
import type { TaskRefineEvent, TaskRefineState } from '#shared/records/chat-coding';

import { eventBus } from '../../core/event-bus';

type Status = TaskRefineState['status'];
type Extra = Partial<Pick<TaskRefineState, 'currentPhase' | 'progress' | 'summary' | 'buildOk'>>;

interface StreamRules {
  /** How many of the latest entries the windows get each time. */
  readonly shown: number;
  /** How far the work is, by its latest entry and the number of entries so far. */
  standing(kind: string, status: Status, count: number): Extra;
  /** Runs before the windows hear that the work has ended. */
  onEnd?(state: TaskRefineState): void;
}

/** Adds an entry, tells the windows, and returns what they were told. */
export type Emit = (
  status: Status,
  message: string,
  kind?: string,
  detail?: string | null,
  /** Replaces what the rules say. */
  extra?: Extra,
) => TaskRefineState;

/** Tells the windows step by step how an agent gets on with one request. */
export function createProgressStream(
  taskId: string,
  { shown, standing, onEnd }: StreamRules,
): Emit {
  let count = 0;
  let events: readonly TaskRefineEvent[] = [];
  return (status, message, kind = 'status', detail = null, extra = {}) => {
    const id = `${Date.now()}-${++count}`;
    const event = { id, at: new Date().toISOString(), kind, title: message, detail };
    events = [...events, event].slice(-shown);
    const state: TaskRefineState = {
      taskId,
      status,
      message,
      logs: events.filter(({ title }) => title).map(formatEntry),
      events,
      ...standing(kind, status, count),
      ...extra,
    };
    if (status !== 'running') onEnd?.(state);
    eventBus.publish(IPC_EVENTS.taskRefine, state);
    return state;
  };
}

/** Screens and the project's memory read this form back. */
const formatEntry = ({ kind, title, detail }: TaskRefineEvent): string =>
  `[${kind}] ${title}${detail ? ` -- ${detail}` : ''}`;

/** What a line of the agent's log says, as an entry. Other lines are entries of the given kind. */
export function parseLogMessage(
  message: string,
  fallbackKind: string,
): [title: string, kind: string, detail: string | null] {
  const text = message.replace(/^\[(?:INFO|WARN|ERROR)\]\s*/i, '').trim();
  const { title, kind, detail } = parseAgentLogLine(text) ?? { title: text, kind: fallbackKind };
  return [title.trim(), kind, detail?.trim() || null];
}
