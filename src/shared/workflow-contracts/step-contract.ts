import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';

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
