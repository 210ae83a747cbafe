/*
 * Builds the list of things the user can go back to on the home page. Projects, opened folders,
 * workflows, apps and documents are each turned into the same item shape, then sorted by their
 * last change and cut to the limit. The function is pure: HomeView calls it with the contents of
 * its stores and gets a new array each time.
 */
import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { AppDefinition } from '#shared/records/app';
import { isUntouched } from '#shared/records/built-in';
import type { KnowledgeDocument } from '#shared/records/knowledge';
import type { Project } from '#shared/records/project';
import { OPENED_FOLDER_WORKFLOW_ID, type Task } from '#shared/records/task';
import type { WorkflowSummary } from '#shared/records/workflow';

import type { ProjectStates } from '../../services/project-store';

/**
 * The limit holds for all kinds together, not for each. Six recent documents therefore push out an
 * older project.
 */
export const CONTINUE_LIMIT = 6;

/** Something that the user worked on, and the way back to it. */
export interface ContinueWorkingItem {
  /**
   * The kind of source and the record id, as in workflow:W1. The prefix keeps a workflow and an
   * app with equal ids apart when the panel tracks its rows.
   */
  readonly id: string;
  /**
   * An opened folder has the kind project as well; only its badge and the prefix of its id tell it
   * apart.
   */
  readonly kind: 'project' | 'workflow' | 'app' | 'doc';
  readonly badge: string;
  readonly title: string;
  readonly detail: string;
  readonly route: string;
  readonly updatedAt: string;
}

interface Sources {
  readonly projects: readonly Project[];
  /**
   * Looked up by project id. A label found here goes before the text for the project's status.
   */
  readonly projectStates: ProjectStates;
  readonly tasks: readonly Task[];
  readonly workflows: readonly WorkflowSummary[];
  readonly apps: readonly AppDefinition[];
  readonly documents: readonly KnowledgeDocument[];
}

/**
 * The Record type asks for a text for each status, so a new project status fails to compile until
 * it is added here.
 */
const PROJECT_STATUSES: Readonly<Record<Project['status'], string>> = {
  draft: 'Draft',
  queued: 'Queued to build',
  running: 'Building now',
  paused: 'Paused',
  completed: 'Completed',
  failed: 'Needs attention',
};

/** What was changed last, of all kinds. Nobody began to work on what merely came with Orvane. */
export function continueWorkingOn(sources: Sources): ContinueWorkingItem[] {
  // Each source is filtered before it is mapped. The built-in workflow is left out even when the
  // user has changed it, while other workflows and apps are dropped only as long as they are
  // untouched.
  const items: ContinueWorkingItem[] = [
    ...sources.projects.map(({ id, name, status, updatedAt }) => ({
      id: `project:${id}`,
      kind: 'project' as const,
      badge: 'Project',
      title: name,
      detail: sources.projectStates[id]?.label || PROJECT_STATUSES[status] || status,
      route: `/projects/${id}`,
      updatedAt,
    })),
    // A folder of a project is where that leads to.
    ...sources.tasks
      .filter(({ workflowId, projectId }) => workflowId === OPENED_FOLDER_WORKFLOW_ID && !projectId)
      .map(({ id, name, workspaceRoot, updatedAt }) => ({
        id: `folder:${id}`,
        kind: 'project' as const,
        badge: 'Folder',
        title: name,
        detail: workspaceRoot ?? 'Opened folder',
        route: `/tasks/${id}/workspace`,
        updatedAt,
      })),
    ...sources.workflows
      .filter((workflow) => workflow.id !== DEFAULT_WORKFLOW_ID && !isUntouched(workflow))
      .map(({ id, name, version, enabled, updatedAt }) => ({
        id: `workflow:${id}`,
        kind: 'workflow' as const,
        badge: 'Workflow',
        title: name,
        detail: `v${version} · ${enabled ? 'Active' : 'Draft'}`,
        route: `/workflows/${id}/edit`,
        updatedAt,
      })),
    ...sources.apps
      .filter((app) => !isUntouched(app))
      .map(({ id, name, description, updatedAt }) => ({
        id: `app:${id}`,
        kind: 'app' as const,
        badge: 'App',
        title: name,
        detail: description || 'Custom application',
        route: `/apps/${id}/edit`,
        updatedAt,
      })),
    ...sources.documents.map(({ id, title, chunkCount, updatedAt }) => ({
      id: `doc:${id}`,
      kind: 'doc' as const,
      badge: 'Document',
      title,
      detail: chunkCount ? `${chunkCount} indexed chunks` : 'Not indexed yet',
      route: '/knowledge',
      updatedAt,
    })),
  ];
  // The array was made above, so sorting it in place changes none of the sources. Items with equal
  // times keep the order in which they were added, projects first.
  return items
    .sort((one, other) => timeOf(other.updatedAt) - timeOf(one.updatedAt))
    .slice(0, CONTINUE_LIMIT);
}

/** What has no readable time comes last. */
function timeOf(time: string): number {
  // Date.parse gives NaN for text it cannot read, and a comparison with NaN would leave the sort
  // without a clear order. Zero stands for the start of 1970, older than any recent change.
  return Date.parse(time) || 0;
}
