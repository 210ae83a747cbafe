import { carries, commandGroup, eventGroup, MINUTE, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { SkillDetail, SkillImport, SkillSummary } from '#shared/skills/skill-summary';

export const events = eventGroup({
  /** The set of skills or the content or state of one skill changed. */
  skillsChanged: carries<{ readonly at: number }>(),
});

/** Skills (folders with a skill description file). */
export const commands = commandGroup('skills', {
  list: {},
  detail: {},
  create: {},
  save: {},
  setEnabled: {},
  settings: {},
  setIncludeClaude: {},
  remove: {},
  readFile: {},
  writeFile: {},
  deleteFile: {},
  reveal: {},
  importSkills: { channel: 'skills:import', timeLimit: 30 * MINUTE },
  copyTo: {},
  exportSkill: { channel: 'skills:export', timeLimit: 30 * MINUTE },
  draft: { needs: 'agent', timeLimit: 10 * MINUTE },
});

const id = () => z.string().min(1).max(200);
const scope = () => z.enum(['global', 'project']);
const file = () => z.string().min(1).max(512);

/** From where skills are looked at: a project counts before a task. */
const locationSchema = () =>
  z.object({ projectId: z.string().max(200).optional(), taskId: z.string().max(200).optional() });

const skillSchema = () => locationSchema().extend({ id: id() });
const fileSchema = () => skillSchema().extend({ file: file() });

interface Done {
  readonly ok: true;
}

export const contracts = () => ({
  /** All of them, also those that are switched off, hidden by others, or broken. */
  list: takes(() => locationSchema().optional()).answers<readonly SkillSummary[]>(),
  detail: takes(skillSchema).answers<SkillDetail>(),
  create: takes(() =>
    locationSchema().extend({
      scope: scope(),
      name: z.string().min(1).max(64),
      description: z.string().min(1).max(2000),
      body: z.string().max(250_000).optional(),
    }),
  ).answers<SkillDetail>(),
  /** Replaces its SKILL.md. The answer has another id when the name has changed. */
  save: takes(() =>
    skillSchema().extend({ content: z.string().max(262_144) }),
  ).answers<SkillDetail>(),
  setEnabled: takes(() => z.object({ id: id(), enabled: z.boolean() })).answers<Done>(),
  settings: takes(() => z.object({}).optional()).answers<{
    readonly includeClaude: boolean;
    /** The folder of the skills that are there for all. */
    readonly globalDir: string;
  }>(),
  setIncludeClaude: takes(() => z.object({ include: z.boolean() })).answers<{
    readonly includeClaude: boolean;
  }>(),
  /** Moves its folder to the trash. */
  remove: takes(skillSchema).answers<Done>(),
  readFile: takes(fileSchema).answers<{ readonly content: string }>(),
  writeFile: takes(() =>
    fileSchema().extend({
      content: z.string().max(1_048_576),
      /** Refuses a file that is there already. */
      isNew: z.boolean().optional(),
    }),
  ).answers<SkillDetail>(),
  deleteFile: takes(fileSchema).answers<SkillDetail>(),
  reveal: takes(skillSchema).answers<Done>(),
  importSkills: takes(() =>
    locationSchema().extend({ scope: scope(), kind: z.enum(['folder', 'archive']) }),
  ).answers<SkillImport & { readonly canceled: boolean }>(),
  copyTo: takes(() => skillSchema().extend({ scope: scope() })).answers<SkillImport>(),
  /** The path is null when the user cancelled. */
  exportSkill: takes(skillSchema).answers<{ readonly path: string | null }>(),
  /** Has a model write a skill, and stores nothing. */
  draft: takes(() =>
    z.object({
      prompt: z.string().min(1).max(20_000),
      providerId: z.string().optional(),
      model: z.string().optional(),
    }),
  ).answers<{ readonly name: string; readonly description: string; readonly content: string }>(),
});
