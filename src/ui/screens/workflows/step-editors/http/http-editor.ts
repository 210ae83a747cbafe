import { Component, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import type { Change } from '../../editing/workflow-editing';
import type { VariableGroup } from '../../variables/variable-group';

/** Edits what an HTTP step sends, and where. */
@Component({ selector: 'qx-http-editor', template: '' })
export class HttpEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();
}
