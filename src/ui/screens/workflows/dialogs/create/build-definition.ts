/*
 * Turns the create form into a workflow definition, laid over the defaults of newWorkflow.
 */
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { newWorkflow } from '../../editor/new-workflow';
import type { WorkflowForm } from './workflow-form';

/** A draft with a first step. It is switched on when its steps are there. */
export function buildDefinition(form: WorkflowForm): WorkflowDefinition {
  const { name, description, continueOnFailure, notifications } = form;
  const start = newWorkflow();
  // The defaults come first, so that the form overrides them. Empty text and 0 count as not filled
  // in: a timeoutMinutes of 0 takes the default. Notifications are merged key by key.
  return {
    ...start,
    id: `wf-${crypto.randomUUID().slice(0, 8)}`,
    name,
    description,
    category: form.category || start.category,
    workflowVersion: form.workflowVersion || start.workflowVersion,
    enabled: false,
    continueOnFailure,
    timeoutMinutes: form.timeoutMinutes || start.timeoutMinutes,
    notifications: { ...start.notifications, ...notifications },
  };
}
