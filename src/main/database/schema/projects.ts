import type { Project, ProjectSpec, ProjectStatusReason } from '#shared/records/project';

import { integer, storedTable, text } from '../table';

export const projects = storedTable('projects', 'projects', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text(),
  status: text("NOT NULL DEFAULT 'draft'").of<Project['status']>(),
  workspaceRoot: text('NOT NULL'),
  parentProjectId: text(),
  projectOrder: integer(),
  aiRulesJson: text(),
  defaultWorkflowId: text(),
  agentProviderId: text(),
  agentModel: text(),
  /** Markdown, whatever the name says. */
  memoryJson: text(),
  statusReason: text().of<ProjectStatusReason>(),
  statusDetail: text(),
  verificationJson: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_projects_parent: '(parent_project_id)',
  idx_projects_status: '(status)',
});

/** The Markdown files of a project: specs to build, and skills that every build is given. */
export const projectSpecs = storedTable('project_specs', 'projects', {
  id: text('PRIMARY KEY'),
  projectId: text('NOT NULL'),
  fileName: text('NOT NULL'),
  kind: text("NOT NULL DEFAULT 'spec'").of<ProjectSpec['kind']>(),
  title: text('NOT NULL'),
  specOrder: integer('NOT NULL DEFAULT 0'),
  status: text("NOT NULL DEFAULT 'queued'").of<ProjectSpec['status']>(),
  errorMessage: text(),
  assuranceStatus: text("NOT NULL DEFAULT 'not_started'").of<ProjectSpec['assuranceStatus']>(),
  completionContractJson: text(),
  assuranceResultJson: text(),
  builtAt: text(),
  staleReason: text(),
  /** Digest of the file when it was last built. */
  builtHash: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_project_specs_project: '(project_id, spec_order)',
});
