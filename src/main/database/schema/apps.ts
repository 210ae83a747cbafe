import type { AppDefinition } from '#shared/records/app';

import { flag, storedTable, text } from '../table';

/** A form bound to a workflow, with a template for its result. */
export const appDefinitions = storedTable('app_definitions', 'apps', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text("NOT NULL DEFAULT ''"),
  workflowId: text('NOT NULL'),
  formId: text(),
  templateId: text(),
  enabled: flag('NOT NULL DEFAULT 1'),
  category: text(),
  /** The app's own copies, for when the linked form or template is gone. */
  formJson: text('NOT NULL'),
  templateJson: text('NOT NULL'),
  previewMode: text().of<AppDefinition['previewMode']>(),
  previewFormat: text().of<AppDefinition['previewFormat']>(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_app_definitions_workflow: '(workflow_id)',
});

export const appFormDefinitions = storedTable('app_form_definitions', 'apps', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text("NOT NULL DEFAULT ''"),
  enabled: flag('NOT NULL DEFAULT 1'),
  fieldsJson: text('NOT NULL'),
  layoutJson: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export const appTemplateDefinitions = storedTable('app_template_definitions', 'templates', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text("NOT NULL DEFAULT ''"),
  enabled: flag('NOT NULL DEFAULT 1'),
  templateJson: text('NOT NULL'),
  presentationJson: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export const appCategories = storedTable('app_categories', 'apps', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL UNIQUE'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export const connectorCategories = storedTable('connector_categories', 'connectors', {
  id: text('PRIMARY KEY'),
  /** Connectors are filed under this text, not under the id. */
  name: text('NOT NULL UNIQUE'),
  isDefault: flag('NOT NULL DEFAULT 0'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});
