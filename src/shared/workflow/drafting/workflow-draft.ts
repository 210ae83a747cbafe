import type { WorkflowDefinition } from '#shared/workflow/definition';

/** A workflow in the making: nobody has checked yet that its steps make sense together. */
export type WorkflowDraft = Omit<WorkflowDefinition, 'category'> &
  Partial<Pick<WorkflowDefinition, 'category'>>;
