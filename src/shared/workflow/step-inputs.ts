import { SANDBOX_ENGINES, SANDBOX_MODES } from '#shared/toolchains/sandbox';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord, type JsonRecord, parseJson, plainText } from '#shared/workflow/json-value';

/** Reading the inputs of a step as they are configured, and the faults that many steps share. */

export interface StepInputIssue {
  /** A sentence for the person who configures the step. */
  readonly message: string;
  /** The input it is about. */
  readonly key?: string;
}

export function stringInput(step: WorkflowStep, key: string): string {
  return plainText(step.inputs[key]).trim();
}

/** An input that holds an object, or the JSON text of one. */
export function objectInput(step: WorkflowStep, key: string): JsonRecord | undefined {
  const value = step.inputs[key];
  const object = typeof value === 'string' ? parseJson(value) : value;
  return isRecord(object) ? object : undefined;
}

/** A template gets its value only when the step runs. */
export function isTemplate(text: string): boolean {
  return text.startsWith('{{');
}

/** "#abc" or "#aabbcc". */
export const HEX_COLOR = /^#(?:[0-9a-f]{3}){1,2}$/i;

/** The path in a text that is nothing but one. It can give any value and not only text. */
export function templateReference(text: string): string | undefined {
  return /^\{\{\s*([A-Za-z_@][\w@.[\]-]*)\s*\}\}$/.exec(text.trim())?.[1];
}

export function stepIssue(step: WorkflowStep, label: string, fault: string): StepInputIssue {
  return { message: `${label} step "${step.name}" ${fault}` };
}

/** An option is one of a few words, in any letter case, or left empty. */
export function optionIssue(
  step: WorkflowStep,
  key: string,
  values: readonly string[],
  label: string,
): StepInputIssue[] {
  const option = stringInput(step, key).toLowerCase();
  if (!option || values.includes(option)) return [];
  return [stepIssue(step, label, `has unsupported ${key} "${plainText(step.inputs[key])}".`)];
}

export function numberIssue(
  step: WorkflowStep,
  key: string,
  min: number,
  max: number,
  label: string,
  integer = true,
): StepInputIssue[] {
  const text = stringInput(step, key);
  if (!text || isTemplate(text)) return [];
  const value = Number(text);
  if (value >= min && value <= max && (!integer || Number.isInteger(value))) return [];
  const kind = integer ? 'an integer' : 'a number';
  const fault = `has invalid ${key} "${text}". Provide ${kind} between ${min} and ${max}.`;
  return [stepIssue(step, label, fault)];
}

/** Where a step builds and runs commands. */
export function executionEnvironmentIssues(
  step: WorkflowStep,
  label: string,
  includeRepairAttempts = false,
): StepInputIssue[] {
  return [
    ...optionIssue(step, 'sandboxMode', SANDBOX_MODES, label),
    ...optionIssue(step, 'sandboxEngine', SANDBOX_ENGINES, label),
    ...(includeRepairAttempts ? numberIssue(step, 'maxRepairAttempts', 0, 20, label) : []),
  ];
}

export function gitIdentityIssues(step: WorkflowStep, label: string): StepInputIssue[] {
  const email = stringInput(step, 'authorEmail');
  if (!email || email.includes('{{') || isMailAddress(email)) return [];
  return [stepIssue(step, label, `has invalid authorEmail "${email}".`)];
}

function isMailAddress(text: string): boolean {
  const [local, domain, ...rest] = text.split('@');
  return (
    Boolean(local) && rest.length === 0 && !/\s/.test(text) && !!domain?.slice(1, -1).includes('.')
  );
}
