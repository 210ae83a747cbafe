import type { WorkflowSummary } from '#shared/records/workflow';

import type { SelectOption } from '../../../kit/select/select-option';

/** The workflows as choices. One that is switched off shows, but cannot run. */
export function workflowOptions(workflows: readonly WorkflowSummary[]): SelectOption<string>[] {
  return workflows.map(({ id, name, enabled }) => ({
    value: id,
    label: enabled ? name : `${name} (disabled)`,
    disabled: !enabled,
    group: enabled ? 'Enabled workflows' : 'Disabled workflows',
  }));
}
