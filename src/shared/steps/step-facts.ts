import type { StepType } from '#shared/step-types';
import type { StepInputValidator } from '#shared/steps/input-rules';
import type { ResultKeyRule } from '#shared/steps/result-key-rules';
import type { StepEditor } from '#shared/steps/step-editor';
import type { TaskStatus } from '#shared/task-status';
import type { JsonRecord } from '#shared/workflow/json-value';

/** All that is known of a type of step before one runs. */
export type StepFacts = OtherFacts & StepReach;

/** What its steps can do outside the run. */
export type StepReach =
  | {
      /** They change something there. A governance policy can forbid such steps. */
      readonly destructive: true;
      /** For whoever runs a stranger's workflow, to follow "it can:". */
      readonly capability: string;
    }
  | {
      readonly destructive: false;
      /** Nobody is asked about a type without. */
      readonly capability?: string;
    };

interface OtherFacts {
  readonly contract: StepContract;
  /** What the task is shown to do while one runs. Null leaves the task's status as it is. */
  readonly taskStatus: TaskStatus | null;
  /** Whether its steps only turn data into other data. The debugger tries them without asking. */
  readonly safeToTry?: true;
  readonly editor: StepEditor;
  /** Without, its steps publish nothing of their own. */
  readonly resultKeys?: ResultKeyRule;
  /** What it asks of its inputs. Null accepts any. */
  readonly validate: StepInputValidator | null;
  /** Inputs that may name a result without braces. */
  readonly bareReferences?: readonly string[];
  /** Whether those may leave out the "results." before a path, too. */
  readonly barePaths?: true;
  /** The input that lists results without braces, by commas or lines. */
  readonly resultList?: string;
  /** Whether its steps fall back on what an extraction before them found, without a source or data. */
  readonly readsExtractedData?: true;
  /** Seconds that a step gets at least, however short its own time-out is set. */
  readonly minimumSeconds?: number;
  /** Whether an AI agent can be chosen for its steps, and whether they can run without any. */
  readonly agent?: 'required' | 'optional';
  /** How models write the type besides its name: in capitals, without anything between the words. */
  readonly spellings?: readonly string[];
  /** What a generated step is called when the model gave it no name. */
  readonly draftName?: string;
  /** Whether generated steps say under which key they publish, although it is the usual one. */
  readonly namesItsResult?: true;
  /** Whether its steps carry lanes of other steps. The engine runs them itself. */
  readonly hasLanes?: true;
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
