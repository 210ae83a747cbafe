import { Component, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

/** AWAITED: the test panel of an open card. It goes once the folder `dry-run` stands. */

@Component({ selector: 'qx-step-dry-run', template: '' })
export class StepDryRunComponent {
  readonly step = input.required<WorkflowStep>();
}
