import type { WorkflowDefinition } from '#shared/workflow/definition';

/** Leads back from a screen where something was set up that a step needs. */
export const stepsTabOf = (workflow: WorkflowDefinition | null): string =>
  `/workflows/${workflow?.id ?? 'new'}/edit?tab=steps`;
