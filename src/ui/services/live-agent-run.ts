import type { AgentActionName } from '#shared/agent/actions';
import type { AgentActivityEvent } from '#shared/agent/activity';
import { endOf } from '#shared/text/start-of';

/** How much of a run a window keeps: its newest items, and the end of each text. */
const MOST_ITEMS = 120;
const MOST_MODEL_TEXT = 40_000;
const MOST_OUTPUT = 60_000;

/** What an agent has done in one scope since this window listens. Times are epoch milliseconds. */
export interface LiveAgentRun {
  /** Oldest first. */
  readonly items: readonly ActivityItem[];
  /** The model's turn, from 1; 0 before the first. */
  readonly turn: number;
  readonly turnStartedAt: number;
  /** What the model has written in this turn so far. */
  readonly modelText: string;
  /** How long that is: the text may have lost its beginning. */
  readonly modelChars: number;
  /** Why nothing comes for a while, if so. */
  readonly delay: string;
  readonly lastEventAt: number;
}

/** A step that the agent chose, or a command that no step asked for. */
export interface ActivityItem {
  readonly id: string;
  readonly kind: 'step' | 'command';
  readonly at: number;
  readonly turn?: number;
  readonly action?: AgentActionName;
  readonly title: string;
  readonly thought?: string;
  /** Missing until the step has ended. */
  readonly result?: { readonly ok: boolean; readonly summary: string };
  readonly command?: AgentCommand;
}

export interface AgentCommand {
  readonly id: string;
  readonly command: string;
  readonly output: string;
  /** Null while it runs, as is its duration. */
  readonly exitCode: number | null;
  readonly startedAt: number;
  readonly durationMs: number | null;
}

export const EMPTY_RUN: LiveAgentRun = {
  items: [],
  turn: 0,
  turnStartedAt: 0,
  modelText: '',
  modelChars: 0,
  delay: '',
  lastEventAt: 0,
};

/** The run after an event. What the event does not touch stays the same object. */
export function withActivity(run: LiveAgentRun, event: AgentActivityEvent): LiveAgentRun {
  const parsed = Date.parse(event.at);
  const at = Number.isNaN(parsed) ? Date.now() : parsed;
  return { ...run, ...changeBy(event, run, at), lastEventAt: at };
}

function changeBy(event: AgentActivityEvent, run: LiveAgentRun, at: number): Partial<LiveAgentRun> {
  switch (event.type) {
    case 'turn_start':
      return { turn: event.turn, turnStartedAt: at, modelText: '', modelChars: 0 };
    case 'model_delta': {
      const isNewTurn = event.turn !== run.turn;
      // Within a turn, a reply that got shorter has begun again.
      const isNewText = isNewTurn || (event.chars > 0 && event.chars < run.modelChars);
      const before = isNewText ? '' : run.modelText;
      const modelText = endOf(before + event.chunk, MOST_MODEL_TEXT);
      return {
        ...(isNewTurn && { turn: event.turn, turnStartedAt: at }),
        modelText,
        modelChars: Math.max(event.chars, modelText.length),
      };
    }
    case 'delay':
      return { delay: event.reason };
    case 'step': {
      const { id, turn, action, title, thought } = event;
      const step = { id, kind: 'step', at, turn, action, title, thought } as const;
      return { items: push(run.items, step), modelText: '' };
    }
    case 'step_result': {
      const result = { ok: event.ok, summary: event.summary };
      return { items: changed(run.items, ({ id }) => id === event.id, { result }) };
    }
    case 'command_start':
      return { items: withCommand(run.items, event.id, event.command, at) };
    case 'command_output':
      return {
        items: withCommandChange(run.items, event.id, ({ output }) => ({
          output: endOf(output + event.chunk, MOST_OUTPUT),
        })),
      };
    case 'command_end': {
      const { exitCode, durationMs } = event;
      return { items: withCommandChange(run.items, event.id, () => ({ exitCode, durationMs })) };
    }
    default:
      return {};
  }
}

type Items = readonly ActivityItem[];

function push(items: Items, item: ActivityItem): Items {
  return [...items, item].slice(-MOST_ITEMS);
}

/** The command belongs to the newest step that asked for one and has none yet. */
function withCommand(items: Items, id: string, line: string, at: number): Items {
  const command = {
    id,
    command: line,
    output: '',
    exitCode: null,
    startedAt: at,
    durationMs: null,
  };
  const step = items.findLast(
    (item) => item.action === 'run_command' && !item.command && !item.result,
  );
  if (step) return changed(items, (item) => item === step, { command });
  return push(items, { id, kind: 'command', at, title: `Run ${line}`, command });
}

function withCommandChange(
  items: Items,
  id: string,
  change: (command: AgentCommand) => Partial<AgentCommand>,
): Items {
  const command = items.find((item) => item.command?.id === id)?.command;
  if (!command) return items;
  return changed(items, (item) => item.command === command, {
    command: { ...command, ...change(command) },
  });
}

function changed(
  items: Items,
  isMeant: (item: ActivityItem) => boolean,
  change: Partial<ActivityItem>,
): Items {
  return items.some(isMeant)
    ? items.map((item) => (isMeant(item) ? { ...item, ...change } : item))
    : items;
}
