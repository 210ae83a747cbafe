/*
 * Relays a project's life cycle to projectService, from creation through building to removal, and
 * handles its folders. Creating and updating first run the workspace folder past
 * warnIfUnsafeWorkspace. The folder picker and the default root are worked out here.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';

import * as channels from '#shared/channels/project';

import { desktop } from '../../../desktop/desktop';
import { dialogParent } from '../../core/dialog-parent';
import { createLogger } from '../../core/logger';
import { buildProjectCapsule } from '../../projects/planning/build-capsule';
import { projectService } from '../../projects/project-service';
import { nearestExistingAncestor } from '../../security/path-guard';
import { appInfo } from '../app-info';
import { routesFor } from '../handle';
import { warnIfUnsafeWorkspace } from '../unsafe-workspace';

const logger = createLogger('ipc:project');

export const projectRoutes = routesFor(channels, {
  list: () => projectService.list(),
  get: ({ id }) => projectService.get(id),
  create: (project) => {
    warnIfUnsafeWorkspace(project.workspaceRoot, logger);
    return projectService.create(project);
  },
  update: ({ id, patch }) => {
    // A patch may leave the folder alone, in which case workspaceRoot is undefined here.
    warnIfUnsafeWorkspace(patch.workspaceRoot, logger);
    return projectService.update(id, patch);
  },
  remove: async ({ id, trashFolder }) => {
    // trashFolder is the wish and trashed is what the service reports back, so the window should
    // go by the latter.
    const { trashed } = await projectService.remove(id, { trashFolder });
    return { id, trashed };
  },
  build: ({ id, ...request }) => projectService.build(id, request),
  pause: async ({ id }) => {
    await projectService.pause(id);
    return { ok: true };
  },
  state: ({ id }) => projectService.state(id),
  states: ({ ids }) => projectService.states(ids),
  // The app version is added here, since the request names only the project.
  buildCapsule: ({ projectId }) => buildProjectCapsule(projectId, appInfo().version),
  openIde: ({ id }) => projectService.openIde(id),
  revealFolder: ({ id }) => projectService.revealFolder(id),
  inspectFolder: ({ path }) => projectService.inspectFolder(path),
  selectFolder: async ({ defaultPath }) => {
    // A missing or blank path ends up undefined or empty. Both are falsy, so the dialog then opens
    // without a start folder.
    const wanted = defaultPath?.trim();
    // The wanted folder may not exist yet, so the dialog starts at the closest ancestor that does.
    // If only the parent of the wanted folder exists, it opens there.
    const startFolder = wanted && nearestExistingAncestor(wanted);
    const filePaths = await desktop().dialogs.open(
      {
        title: 'Select project folder',
        choose: 'folder',
        newFolder: true,
        ...(startFolder && { startFolder }),
      },
      dialogParent(),
    );
    return { filePaths };
  },
  // Only builds the path, a projects folder in the user's home; nothing is created on disk.
  defaultRoot: () => ({ path: join(homedir(), 'projects') }),
});
