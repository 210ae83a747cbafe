import type { BuiltInApp } from '../built-in-app';
import { REPOSITORY_DELIVERY } from '../built-in-ids';
import { sdlcDeliveryTemplate } from './delivery-report';
import { sdlcDeliveryFormFields, sdlcDeliveryFormLayout } from './delivery-form';
import { sdlcDeliveryWorkflow } from './delivery-workflow';

/** Takes a change from a written brief to a branch that a colleague can merge. */
export const repositoryDeliveryApp = (): BuiltInApp => ({
  id: REPOSITORY_DELIVERY.id,
  name: 'Repository Delivery',
  description:
    'Take a change from a written brief to a pushed branch: clone the repository, switch to the branch, implement the brief with the coding agent, optionally publish to GitHub Pages, then commit, push and report.',
  category: 'Developer Tools',
  previewMode: 'result',
  previewFormat: 'markdown',
  workflow: sdlcDeliveryWorkflow(),
  formId: REPOSITORY_DELIVERY.formId,
  formDescription:
    'Which repository and branch the change belongs on, what it should do, and whether to publish the result.',
  fields: sdlcDeliveryFormFields(),
  layout: sdlcDeliveryFormLayout(),
  template: {
    id: REPOSITORY_DELIVERY.templateId,
    name: 'Delivery Report',
    description:
      'Summary of a Repository Delivery run: the brief, the branch, what the agent changed, and the published address when a site was published.',
    template: { format: 'markdown', content: sdlcDeliveryTemplate() },
  },
});
