import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** A human work item changed. */
  humanWorkUpdated: notYet(),
});

/** Human work items raised by workflows. */
export const commands = commandGroup('humanWork', {
  list: {},
  update: {},
  comment: {},
  taskEvidence: {},
});

export const contracts = () => ({
  list: notYet('The human work queue'),
  update: notYet('The human work queue'),
  comment: notYet('The human work queue'),
  taskEvidence: notYet('The human work queue'),
});
