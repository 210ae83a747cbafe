import type { WorkflowStep } from '#shared/workflow/definition';
import {
  numberIssue,
  optionIssue,
  type StepInputIssue,
  stepIssue,
  stringInput,
} from '#shared/workflow/step-inputs';

/** The words in which the rules of a step type are written down. */

export type StepInputValidator = (step: WorkflowStep) => StepInputIssue[];

/** One rule about a step's inputs. `label` is what messages call the type of the step. */
export type StepRule = (step: WorkflowStep, label: string) => StepInputIssue[];

export function rules(label: string, ...list: readonly StepRule[]): StepInputValidator {
  return (step) => list.flatMap((rule) => rule(step, label));
}

/** The other rules are asked only when the first one finds nothing. */
export function first(condition: StepRule, ...others: readonly StepRule[]): StepRule {
  return (step, label) => {
    const issues = condition(step, label);
    return issues.length > 0 ? issues : others.flatMap((rule) => rule(step, label));
  };
}

/** What is wrong with a step, each fault worded to follow the step's name. */
export function faults(find: (step: WorkflowStep) => Iterable<string>): StepRule {
  return (step, label) => Array.from(find(step), (fault) => stepIssue(step, label, fault));
}

/** The one thing that can be wrong, or nothing. */
export function fault(find: (step: WorkflowStep) => string | undefined): StepRule {
  return faults((step) => {
    const found = find(step);
    return found === undefined ? [] : [found];
  });
}

/** At least one of the inputs must be filled. */
export function required(keys: string | readonly string[], message: string): StepRule {
  const accepted = [keys].flat();
  return fault((step) => (accepted.some((key) => stringInput(step, key)) ? undefined : message));
}

export function option(key: string, ...values: readonly string[]): StepRule {
  return (step, label) => optionIssue(step, key, values, label);
}

export function whole(key: string, min: number, max: number): StepRule {
  return (step, label) => numberIssue(step, key, min, max, label);
}

export function number(key: string, min: number, max: number): StepRule {
  return (step, label) => numberIssue(step, key, min, max, label, false);
}

export function lines(text: string): string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
}

export function hasDuplicates(values: readonly string[]): boolean {
  return new Set(values).size < values.length;
}

/** The trimmed texts before and after the first colon; only the first when there is no colon. */
export function splitAtColon(line: string): [before: string, after?: string] {
  const colon = line.indexOf(':');
  return colon < 0 ? [line.trim()] : [line.slice(0, colon).trim(), line.slice(colon + 1).trim()];
}

export const isUnset = (value: unknown): boolean => value == null || value === '';
