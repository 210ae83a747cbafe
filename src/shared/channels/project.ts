import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** A project or one of its specs, runs or items changed. */
  projectUpdated: notYet(),
});

/** Projects, their folders and their builds. */
export const commands = commandGroup('project', {
  list: {},
  get: {},
  create: {},
  update: {},
  remove: {},
  build: { needs: 'agent', timeLimit: 30 * MINUTE, callsPerMinute: 30 },
  pause: {},
  state: {},
  states: {},
  buildCapsule: {},
  openIde: {},
  revealFolder: {},
  inspectFolder: {},
  selectFolder: { timeLimit: 30 * MINUTE },
  defaultRoot: {},
});

export const contracts = () => ({
  list: notYet('Working with projects'),
  get: notYet('Working with projects'),
  create: notYet('Working with projects'),
  update: notYet('Working with projects'),
  remove: notYet('Working with projects'),
  build: notYet('Working with projects'),
  pause: notYet('Working with projects'),
  state: notYet('Working with projects'),
  states: notYet('Working with projects'),
  buildCapsule: notYet('Working with projects'),
  openIde: notYet('Working with projects'),
  revealFolder: notYet('Working with projects'),
  inspectFolder: notYet('Working with projects'),
  selectFolder: notYet('Working with projects'),
  defaultRoot: notYet('Working with projects'),
});
