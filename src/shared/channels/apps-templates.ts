import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { AppTemplateDefinition } from '#shared/records/app';

export const events = eventGroup({});

/** The templates that apps fill in. */
export const commands = commandGroup('apps', {
  templatesList: { channel: 'apps:templates:list' },
  templatesUpdate: { channel: 'apps:templates:update' },
  templatesDelete: { channel: 'apps:templates:delete' },
  templatesDuplicate: { channel: 'apps:templates:duplicate' },
  templatesUsage: { channel: 'apps:templates:usage' },
});

export const contracts = () => ({
  templatesList: notYet<readonly AppTemplateDefinition[]>('Editing app templates'),
  templatesUpdate: notYet('Editing app templates'),
  templatesDelete: notYet('Editing app templates'),
  templatesDuplicate: notYet('Editing app templates'),
  templatesUsage: notYet('Editing app templates'),
});
