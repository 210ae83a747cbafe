/*
 * Holds the values of a new workflow, their defaults and the rules for them. Trimming has to come
 * before the check, which takes texts as they are: " 1.0.0" would fail the version pattern, and a
 * name of spaces would pass.
 */
import type { Notices } from '../../notice-choice';

/** The basics of a new workflow, as the dialog collects them. */
export interface WorkflowForm {
  readonly name: string;
  readonly workflowVersion: string;
  readonly category: string;
  readonly description: string;
  /** Not a number while the field is empty. */
  readonly timeoutMinutes: number;
  readonly continueOnFailure: boolean;
  readonly notifications: Notices;
}

export const NEW_FORM: WorkflowForm = {
  name: '',
  workflowVersion: '1.0.0',
  category: 'General',
  description: '',
  timeoutMinutes: 120,
  continueOnFailure: false,
  notifications: { onStart: false, onSuccess: true, onFailure: true },
};

export interface FormErrors {
  readonly name?: string;
  /**
   * Stands for the form's workflowVersion; the key differs from the field.
   */
  readonly version?: string;
  readonly timeout?: string;
}

export function trimmed(form: WorkflowForm): WorkflowForm {
  return {
    ...form,
    name: form.name.trim(),
    description: form.description.trim(),
    workflowVersion: form.workflowVersion.trim(),
  };
}

/** What is wrong with a trimmed form. */
export function checkForm({ name, workflowVersion, timeoutMinutes }: WorkflowForm): FormErrors {
  // Both ends count, so 1 and 1440 pass. NaN fails both comparisons, while 2.5 is in range and
  // falls to the integer test.
  const isInRange = timeoutMinutes >= 1 && timeoutMinutes <= 1440;
  return {
    ...(!name && { name: 'A name is required.' }),
    ...(!/^\d+\.\d+\.\d+$/.test(workflowVersion) && {
      version: 'Use a semantic version such as 1.0.0.',
    }),
    ...(!(Number.isInteger(timeoutMinutes) && isInRange) && {
      timeout: 'Choose a timeout from 1 to 1,440 minutes.',
    }),
  };
}
