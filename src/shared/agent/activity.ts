import type { AgentActionName } from './actions';

/** What a working agent has to tell. */
export type AgentNews =
  /** A model turn begins. */
  | { readonly type: 'turn_start'; readonly turn: number }
  /** More text from the model. */
  | {
      readonly type: 'model_delta';
      readonly turn: number;
      readonly chunk: string;
      /** How many characters this turn has brought so far. */
      readonly chars: number;
    }
  /** Why nothing comes for a while. Empty once the model is asked again. */
  | { readonly type: 'delay'; readonly reason: string }
  /** The model chose an action. */
  | {
      readonly type: 'step';
      readonly id: string;
      readonly turn: number;
      readonly action: AgentActionName;
      readonly title: string;
      readonly thought?: string;
    }
  /** The action with that id ended. */
  | {
      readonly type: 'step_result';
      readonly id: string;
      readonly ok: boolean;
      readonly summary: string;
    }
  | { readonly type: 'command_start'; readonly id: string; readonly command: string }
  /** More output of that command. */
  | { readonly type: 'command_output'; readonly id: string; readonly chunk: string }
  | {
      readonly type: 'command_end';
      readonly id: string;
      readonly exitCode: number;
      readonly durationMs: number;
    };

/** News of an agent, for the screens that watch it. */
export type AgentActivityEvent = AgentNews & {
  /** The scope that the run's requests have too. */
  readonly scopeId: string;
  /** ISO 8601 */
  readonly at: string;
};
