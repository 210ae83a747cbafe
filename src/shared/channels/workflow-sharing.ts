import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Encrypted sharing of workflows from person to person. */
export const commands = commandGroup('workflow', {
  p2pPublicKey: {},
  exportEncrypted: {},
  importEncrypted: {},
});

export const contracts = () => ({
  p2pPublicKey: notYet('Encrypted sharing'),
  exportEncrypted: notYet('Encrypted sharing'),
  importEncrypted: notYet('Encrypted sharing'),
});
