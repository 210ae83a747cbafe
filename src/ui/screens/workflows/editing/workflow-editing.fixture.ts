import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleWorkflow } from '#shared/workflow/samples';

import { RecordEditing } from '../../../services/editing/record-editing';

/** A workflow of these steps as a screen edits it, for `WorkflowEditing.connect`. */
export function editedWorkflow(steps: readonly WorkflowStep[]): RecordEditing<WorkflowDefinition> {
  const record = new RecordEditing<WorkflowDefinition>();
  record.open(sampleWorkflow(steps));
  return record;
}
