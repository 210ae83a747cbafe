import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** A spec of a project changed its status or its place in the project. */
  projectSpecUpdated: notYet(),
});

/** The specs of a project, and the checkpoints of their builds. */
export const commands = commandGroup('project', {
  specs: {},
  specCreate: {},
  specCheckpointDirection: {},
  specCheckpointRestore: {},
});

export const contracts = () => ({
  specs: notYet('Working with specs'),
  specCreate: notYet('Working with specs'),
  specCheckpointDirection: notYet('Working with specs'),
  specCheckpointRestore: notYet('Working with specs'),
});
