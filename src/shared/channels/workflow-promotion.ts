import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Promotion of workflows to another environment. */
export const commands = commandGroup('workflow', {
  promotionPreview: {},
  promotionHistory: {},
  promote: {},
});

export const contracts = () => ({
  promotionPreview: notYet('Promoting workflows'),
  promotionHistory: notYet('Promoting workflows'),
  promote: notYet('Promoting workflows'),
});
