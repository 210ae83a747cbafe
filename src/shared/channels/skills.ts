import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The set of skills or the content or state of one skill changed. */
  skillsChanged: notYet(),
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

export const contracts = () => ({
  list: notYet('Working with skills'),
  detail: notYet('Working with skills'),
  create: notYet('Working with skills'),
  save: notYet('Working with skills'),
  setEnabled: notYet('Working with skills'),
  settings: notYet('Working with skills'),
  setIncludeClaude: notYet('Working with skills'),
  remove: notYet('Working with skills'),
  readFile: notYet('Working with skills'),
  writeFile: notYet('Working with skills'),
  deleteFile: notYet('Working with skills'),
  reveal: notYet('Working with skills'),
  importSkills: notYet('Working with skills'),
  copyTo: notYet('Working with skills'),
  exportSkill: notYet('Working with skills'),
  draft: notYet('Working with skills'),
});
