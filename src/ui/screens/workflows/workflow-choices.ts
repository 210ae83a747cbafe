import type { WorkflowDefinition } from '#shared/workflow/definition';

import type { SelectOption } from '../../kit/select/select-option';

/** What can be chosen for a workflow as a whole, in the list, its dialogs and the editor. */

export const EXECUTION_MODES: readonly SelectOption<WorkflowDefinition['executionMode']>[] = [
  { value: 'SEQUENTIAL', label: 'Sequential' },
  { value: 'PARALLEL', label: 'Parallel' },
  { value: 'DAG', label: 'DAG' },
];

const CATEGORIES = [
  'General',
  'Automation',
  'Data Processing',
  'Integrations',
  'Development',
  'DevOps',
  'Finance',
  'Marketing',
  'AI & Agents',
];

/** The built-in categories, and after them those that imported workflows brought. */
export const categoryOptions = (used: readonly string[] = []): readonly SelectOption<string>[] =>
  Array.from(new Set([...CATEGORIES, ...used]), (name) => ({ value: name, label: name }));
