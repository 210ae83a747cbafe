/*
 * Manages skills and their files. Most requests carry a location beside their own fields;
 * skillWorkspace turns it into a workspace root for the registry, while skillService receives it
 * as it is. The service also takes the requests that open a dialog or reveal a folder.
 */
import * as channels from '#shared/channels/skills';

import { draftSkill } from '../../skills/draft-skill';
import { globalSkillsDir, includeClaudeSkills } from '../../skills/skill-folders';
import { skillRegistry } from '../../skills/skill-registry';
import { skillService, skillWorkspace } from '../../skills/skill-service';
import { routesFor } from '../handle';

/**
 * One shared answer for the requests that have nothing else to report.
 */
const done = { ok: true } as const;

export const skillsRoutes = routesFor(channels, {
  // The location may be left out altogether; an empty one then goes to skillWorkspace.
  list: (location = {}) => skillRegistry.list(skillWorkspace(location)),
  detail: ({ id, ...location }) => skillRegistry.detail(id, skillWorkspace(location)),
  // A skill created without a body gets an empty string, so the registry does not receive
  // undefined.
  create: ({ scope, name, description, body = '', ...location }) =>
    skillRegistry.create({
      scope,
      name,
      description,
      body,
      workspaceRoot: skillWorkspace(location),
    }),
  save: ({ id, content, ...location }) => skillRegistry.save(id, content, skillWorkspace(location)),
  setEnabled({ id, enabled }) {
    skillRegistry.setEnabled(id, enabled);
    return done;
  },
  settings: () => ({ includeClaude: includeClaudeSkills(), globalDir: globalSkillsDir() }),
  setIncludeClaude({ include }) {
    skillRegistry.setIncludeClaude(include);
    // Echoes the value just set rather than reading it back.
    return { includeClaude: include };
  },
  // Awaited before answering, so a failed removal rejects the request instead of reporting ok.
  async remove({ id, ...location }) {
    await skillService.remove(id, location);
    return done;
  },
  // Wraps the text in an object, so an empty file still gives an answer with a content field.
  readFile: async ({ id, file, ...location }) => ({
    content: await skillRegistry.readFile(id, file, skillWorkspace(location)),
  }),
  // isNew tells the registry whether the caller means to add a file or write to an existing one.
  writeFile: ({ id, file, content, isNew, ...location }) =>
    skillRegistry.writeFile(id, file, content, skillWorkspace(location), isNew),
  deleteFile: ({ id, file, ...location }) =>
    skillRegistry.deleteFile(id, file, skillWorkspace(location)),
  async reveal({ id, ...location }) {
    await skillService.reveal(id, location);
    return done;
  },
  importSkills: ({ scope, kind, ...location }) =>
    skillService.importWithDialog(kind, scope, location),
  copyTo: ({ id, scope, ...location }) => skillService.copyTo(id, scope, location),
  // The dialog's path is passed on as the service returns it.
  exportSkill: async ({ id, ...location }) => ({
    path: await skillService.exportWithDialog(id, location),
  }),
  // The request's signal goes along, so drafting can be stopped when the request is aborted.
  draft: (request, { signal }) => draftSkill(request, signal),
});
