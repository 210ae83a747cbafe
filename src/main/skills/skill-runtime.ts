/*
 * Gives one agent run its view of skills: a catalog, instructions to load, files to read, rules
 * that approve actions and folders for commands. The active skills are read once at the start, and
 * `load` reads the body anew. It also puts the skill last in the set of those in use, the state
 * that the methods share. So a skill's rules count only after `load` or `autoLoad`, unless the
 * user has started it.
 */
import type { SkillRuntime } from '#shared/agent/run-hooks';
import { messageOf } from '#shared/errors';
import { matchSkillsForRequest, rankSkillsForRequest } from '#shared/skills/match-skills';
import type { SkillDetail } from '#shared/skills/skill-summary';
import { substituteSkillArguments } from '#shared/skills/slash-invocation';
import { allowedToolCovers } from '#shared/skills/tool-rules';
import { counted } from '#shared/text/counted';
import { shortened, startOf } from '#shared/text/start-of';

import { createLogger } from '../core/logger';
import { readSkill } from './read-skill';
import { readBundledFile } from './read-bundled-file';
import { expandSkillFolders } from './skill-folder-path';
import { skillRegistry } from './skill-registry';

const log = createLogger('skills');

const DESCRIPTION_IN_CATALOG = 240;
const MAX_LISTED_FILES = 50;
/** Less than this of a skill helps nobody. */
const LEAST_ROOM = 400;
const CUT = '\n…[skill instructions truncated]';

const CATALOG_HEADER = `# Skills
Skills are packaged instructions for certain kinds of work. Before you do a part of the work that one of them is for, load it with { "action": "use_skill", "name": "<skill name>" }, and follow it.
Read the files that come with a skill with read_file, path skill://<skill name>/<file>.

`;

/** The skills that an agent can use in a folder, as they were when its run began. */
export function createSkillRuntime({
  workspaceRoot,
  preActivated = [],
}: {
  /** Null for the skills that are there for all. */
  readonly workspaceRoot: string | null;
  /** The names of skills that the user has started already. */
  readonly preActivated?: readonly string[];
}): SkillRuntime {
  const skills = new Map(readActive(workspaceRoot).map((skill) => [skill.name, skill]));
  const catalog = [...skills.values()].filter(({ modelInvocable }) => modelInvocable);
  // Names that match no active skill drop out here, so `started` and `inUse` begin with nothing
  // but keys of `skills`.
  const started = new Set(preActivated.filter((name) => skills.has(name)));
  /** The skills in use, the latest last. */
  const inUse = new Set(started);

  const load: SkillRuntime['load'] = (given, args = '') => {
    const name = given.trim();
    const skill = skills.get(name);
    if (!skill) {
      const names = catalog.map((each) => each.name).join(', ') || 'none';
      return failure(`No skill named "${name}". Available skills: ${names}.`);
    }
    if (!skill.modelInvocable && !started.has(name)) {
      return failure(`The skill "${name}" can only be started by the user with /${name}.`);
    }
    // What was saved since the run began counts.
    const current = readSkill(skill.dir, skill.source);
    if (!current) return failure('This skill no longer exists.');
    // Adding a name that a set has already leaves it in its old place, so it goes out first. After
    // `a`, `b` and `a` again the order is `b`, `a`, and a bare `${SKILL_DIR}` means `a`.
    inUse.delete(name);
    inUse.add(name);
    // Only the body is fresh. The file list and the allowed tools stay as they were when the run
    // began.
    return { ok: true, text: instructionsOf({ ...skill, body: current.body }, args) };
  };

  return {
    catalog,
    catalogSection(request, budgetChars) {
      let text = CATALOG_HEADER;
      let listed = 0;
      for (const { name, description } of rankSkillsForRequest(catalog, request)) {
        const line = `- ${name}: ${shortened(description, DESCRIPTION_IN_CATALOG)}\n`;
        // The best come first, so the list ends at the first line that does not fit; a shorter one
        // further down is not tried.
        if (text.length + line.length > budgetChars) break;
        text += line;
        listed++;
      }
      const left = catalog.length - listed;
      if (listed === 0) return '';
      if (left === 0) return text;
      return `${text}(${counted(left, 'less relevant skill')} not listed.)\n`;
    },
    autoLoad(request, budgetChars) {
      const names: string[] = [];
      let text = '';
      const others = catalog.filter(({ name }) => !started.has(name));
      for (const { name } of matchSkillsForRequest(others, request)) {
        const room = budgetChars - text.length;
        // With 1500 characters to fill, a first part of 1200 leaves 300, under `LEAST_ROOM`, so
        // the second match is neither loaded nor put in use.
        if (room < LEAST_ROOM) break;
        const loaded = load(name);
        if (!loaded.ok) continue;
        const part =
          loaded.text.length > room ? startOf(loaded.text, room - CUT.length) + CUT : loaded.text;
        text += (text && '\n\n') + part;
        names.push(name);
      }
      return { names, text };
    },
    load,
    readFile(reference) {
      const [, name = '', path = ''] = /^skill:\/\/([a-z0-9-]+)\/(.+)$/i.exec(reference) ?? [];
      if (!name) return failure('Use skill://<skill name>/<file path>.');
      const skill = skills.get(name);
      if (!skill) return failure(`No skill named "${name}".`);
      try {
        return { ok: true, content: readBundledFile(skill, path) };
      } catch (error) {
        return failure(messageOf(error));
      }
    },
    preApproves: (action) =>
      [...inUse]
        .flatMap((name) => skills.get(name) ?? [])
        .filter((skill) => isTrusted(skill) || started.has(skill.name))
        .some(({ allowedTools }) => allowedTools.some((rule) => allowedToolCovers(rule, action))),
    // The default stands in when a placeholder carries no name: it is the skill loaded last, or
    // the last started one if none was loaded since.
    expandCommand: (command) =>
      expandSkillFolders(command, (name = [...inUse].at(-1) ?? '') => skills.get(name)?.dir),
  };
}

const failure = (error: string) => ({ ok: false, error }) as const;

/** A skill in a workspace may have come with a stranger's repository. Its rules wait for the user. */
const isTrusted = ({ source }: SkillDetail): boolean =>
  source === 'global' || source === 'claude-user';

/** An agent works without skills rather than not at all. */
function readActive(workspaceRoot: string | null): readonly SkillDetail[] {
  try {
    return skillRegistry.active(workspaceRoot);
  } catch (error) {
    log.warn('Skills cannot be read', { workspaceRoot, error });
    return [];
  }
}

function instructionsOf({ name, body, files }: SkillDetail, args: string): string {
  const lines = [`# Skill: ${name}`, '', substituteSkillArguments(body.trim(), args)];
  if (files.length > 0) {
    lines.push(
      '',
      `Bundled files (read with read_file, path skill://${name}/{file}):`,
      ...files.slice(0, MAX_LISTED_FILES).map((file) => `- ${file}`),
    );
  }
  // Looks through all files, not just the listed ones: a script at place 60 still brings the hint.
  // The placeholder stands in plain quotes, so the agent gets it as written and `expandCommand`
  // fills it in later.
  if (files.some((file) => file.startsWith('scripts/'))) {
    lines.push(
      'Run a script of the skill with run_command, as ${SKILL_DIR}/scripts/<file>. What commands you may run stays the same.',
    );
  }
  return lines.join('\n');
}
