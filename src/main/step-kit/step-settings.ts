import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepContext } from '#shared/workflow/step-context';

import { previewRenderedInput } from './configuration-preview';

/** The settings of a step, as its summary words them. */
export class StepSettings {
  readonly step: WorkflowStep;
  readonly context: StepContext;

  constructor(step: WorkflowStep, context: StepContext) {
    this.step = step;
    this.context = context;
  }

  get inputs(): JsonRecord {
    return this.step.inputs;
  }

  /** As it is stored. The fallback stands for a missing value only. */
  stored(name: string, fallback?: unknown): unknown {
    return this.inputs[name] ?? fallback;
  }

  /** The same, but the fallback also stands for an empty value. */
  filled(name: string, fallback: unknown): unknown {
    return this.inputs[name] || fallback;
  }

  /** Rendered and shortened, from the first of the inputs that is there. */
  shown(names: string | readonly [string, string], fallback = ''): string {
    const value = [names]
      .flat()
      .map((name) => this.inputs[name])
      .find((input) => input != null);
    return previewRenderedInput(value, this.context) || fallback;
  }

  isSet(name: string): boolean {
    return Boolean(this.inputs[name]);
  }

  lines(name: string): string[] {
    return plainText(this.inputs[name]).split(/\r?\n/);
  }

  /** The result key that an input names. */
  key(name: string, fallback: string): string {
    return cleanResultKey(this.inputs[name]) || fallback;
  }

  outputKey(fallback: string): string {
    return cleanResultKey(this.step.outputs.resultKey) || fallback;
  }

  get model(): unknown {
    return this.filled('model', 'default');
  }
}
