import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** The categories of connectors. */
export const commands = commandGroup('integrations', {
  categoriesList: { channel: 'integrations:categories:list' },
  categoriesCreate: { channel: 'integrations:categories:create' },
  categoriesUpdate: { channel: 'integrations:categories:update' },
  categoriesDelete: { channel: 'integrations:categories:delete' },
  categoriesMakeDefault: { channel: 'integrations:categories:make-default' },
});

export const contracts = () => ({
  categoriesList: notYet('Sorting connectors into categories'),
  categoriesCreate: notYet('Sorting connectors into categories'),
  categoriesUpdate: notYet('Sorting connectors into categories'),
  categoriesDelete: notYet('Sorting connectors into categories'),
  categoriesMakeDefault: notYet('Sorting connectors into categories'),
});
