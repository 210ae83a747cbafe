import { Component, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import type { Change } from '../../editing/workflow-editing';
import type { VariableGroup } from '../../variables/variable-group';

/** Edits where a step gets its repositories from. */
@Component({ selector: 'qx-repo-clone-editor', template: '' })
export class RepoCloneEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();
}
