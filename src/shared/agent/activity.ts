import type { AgentActionName } from './actions';

/** What each kind of news about a working agent tells. */
export interface AgentActivity {
  /** A model turn begins. */
  turn_start: { readonly turn: number };
  /** More text from the model. */
  model_delta: {
    readonly turn: number;
    readonly chunk: string;
    /** How many characters this turn has brought so far. */
    readonly chars: number;
  };
  /** The model chose an action. */
  step: {
    readonly id: string;
    readonly turn: number;
    readonly action: AgentActionName;
    readonly title: string;
    readonly thought?: string;
  };
  /** The action with that id ended. */
  step_result: { readonly id: string; readonly ok: boolean; readonly summary: string };
  command_start: { readonly id: string; readonly command: string };
  /** More output of that command. */
  command_output: { readonly id: string; readonly chunk: string };
  command_end: { readonly id: string; readonly exitCode: number; readonly durationMs: number };
}

export type AgentActivityType = keyof AgentActivity;

export type AgentActivityEvent = {
  [Type in AgentActivityType]: {
    readonly type: Type;
    /** The scope that the run's requests have too. */
    readonly scopeId: string;
    /** ISO 8601 */
    readonly at: string;
  } & AgentActivity[Type];
}[AgentActivityType];
