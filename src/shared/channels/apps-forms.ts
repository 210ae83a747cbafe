import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** The forms of apps. */
export const commands = commandGroup('apps', {
  formsList: { channel: 'apps:forms:list' },
  formsUpdate: { channel: 'apps:forms:update' },
  formsDelete: { channel: 'apps:forms:delete' },
  formsDuplicate: { channel: 'apps:forms:duplicate' },
});

export const contracts = () => ({
  formsList: notYet('Editing app forms'),
  formsUpdate: notYet('Editing app forms'),
  formsDelete: notYet('Editing app forms'),
  formsDuplicate: notYet('Editing app forms'),
});
