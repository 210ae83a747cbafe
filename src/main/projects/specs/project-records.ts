import { existsSync } from 'node:fs';

import type { ProjectFolderInspection } from '#shared/projects/project-folder';
import { type ProjectOverview, deriveProjectState } from '#shared/projects/project-state';
import type { Project } from '#shared/records/project';
import type { Task } from '#shared/records/task';

import { agentRequestService } from '../../agents/requests/agent-request-service';
import { type NewProject, type ProjectPatch, projectRepo } from '../../database/repos/project-repo';
import { standIn } from '../../standin';
import { specDocuments } from './spec-documents';

export const projectRecords = standIn('Working with projects', (missing) => ({
  /** Those that are no part of another one. */
  list: (): Project[] => projectRepo.list({ parentProjectId: null }),
  get: (id: string): Project | null => projectRepo.get(id),
  create: async (
    _project: NewProject & { readonly adoptExisting?: boolean | undefined },
  ): Promise<Project> => missing(),
  update: async (_id: string, _patch: ProjectPatch): Promise<Project | null> => missing(),
  remove: async (
    _id: string,
    _options: { readonly trashFolder?: boolean | undefined },
  ): Promise<{ trashed: boolean }> => missing(),
  async state(id: string): Promise<ProjectOverview | null> {
    const specs = await specDocuments.list(id);
    const project = projectRepo.get(id);
    if (!project) return null;
    const scopes = new Set([id, ...specs.map((spec) => spec.id)]);
    const pendingRequests = agentRequestService
      .pending()
      .filter(({ scopeId }) => scopes.has(scopeId)).length;
    return {
      ...deriveProjectState(project, specs, { pendingRequests }),
      specs,
      folderMissing: !existsSync(project.workspaceRoot),
    };
  },
  /** By the id of the project; those that are gone are left out. */
  async states(
    ids: readonly string[] = projectRepo.list({ parentProjectId: null }).map(({ id }) => id),
  ): Promise<Record<string, ProjectOverview>> {
    const states: Record<string, ProjectOverview> = {};
    for (const id of ids) {
      const state = await projectRecords.state(id);
      if (state) states[id] = state;
    }
    return states;
  },
  openIde: async (_id: string): Promise<Task> => missing(),
  revealFolder: async (_id: string): Promise<{ path: string }> => missing(),
  inspectFolder: async (_path: string): Promise<ProjectFolderInspection> => missing(),
}));
