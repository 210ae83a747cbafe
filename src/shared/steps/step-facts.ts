import type { StepInputValidator } from '#shared/steps/input-rules';
import type { ResultKeyRule } from '#shared/steps/result-key-rules';
import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';

/** All that is known of a type of step before one runs. */
export interface StepFacts {
  readonly contract: StepContract;
  /** Without, its steps publish nothing of their own. */
  readonly resultKeys?: ResultKeyRule;
  /** Without, its steps accept any inputs. */
  readonly validate?: StepInputValidator;
  /** Inputs that may name a result without braces. */
  readonly bareReferences?: readonly string[];
  /** Seconds that a step gets at least, however short its own time-out is set. */
  readonly minimumSeconds?: number;
  /** Whether its steps cannot run without a configured AI agent. */
  readonly needsAi?: true;
  /** What a generated step gets for the inputs that it left out. */
  readonly defaultInputs?: JsonRecord | ((given: JsonRecord) => JsonRecord);
  /** What takes the place of generated inputs that cannot stay as they are. */
  readonly correctInputs?: (given: JsonRecord) => JsonRecord;
  /** How a model that writes workflows reads about it. Without, no model is offered the type. */
  readonly forModels?: ModelText;
}

/** What a type of step is for, what it takes and what it gives. */
export interface StepContract {
  readonly type: StepType;
  readonly title: string;
  readonly category:
    'ai' | 'git' | 'integration' | 'data' | 'knowledge' | 'control' | 'notification' | 'core';
  readonly description: string;
  /** Example values that show what a configured step looks like. */
  readonly inputs: JsonRecord;
  readonly requiredInputs: readonly string[];
  /** The results of a step with these inputs. */
  readonly outputs: readonly {
    readonly key: string;
    readonly type: 'string' | 'number' | 'boolean' | 'object' | 'array' | 'any';
    readonly description: string;
  }[];
}

export interface ModelText {
  readonly does: string;
  /** An example of its inputs. Null for a step that has branches instead. */
  readonly inputs: JsonRecord | null;
  /** The same with fewer inputs, where space is short. */
  readonly briefInputs?: JsonRecord;
}
