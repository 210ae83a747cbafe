import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { SecretKeyEntry } from '#shared/records/secret';

export const events = eventGroup({});

/** Stored secrets. */
export const commands = commandGroup('secrets', {
  list: {},
  set: {},
  delete: {},
});

export const contracts = () => ({
  list: notYet<readonly SecretKeyEntry[]>('Storing secrets'),
  set: notYet('Storing secrets'),
  delete: notYet('Storing secrets'),
});
