import type { AppDefinition, AppFormDefinition } from '#shared/records/app';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';

/** A new app as a model wrote it, with its form and its workflow. Nothing of it is stored. */
export interface GeneratedAppBundle {
  readonly app: Pick<AppDefinition, 'name' | 'description' | 'previewMode' | 'previewFormat'>;
  readonly form: AppFormDefinition;
  readonly workflow: WorkflowDraft;
}
