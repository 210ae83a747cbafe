import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Apps, their categories and their runs. */
export const commands = commandGroup('apps', {
  list: {},
  get: {},
  update: {},
  delete: {},
  duplicate: {},
  run: {},
  runs: {},
  runStats: {},
  categoriesList: { channel: 'apps:categories:list' },
  categoriesCreate: { channel: 'apps:categories:create' },
  categoriesUpdate: { channel: 'apps:categories:update' },
  categoriesDelete: { channel: 'apps:categories:delete' },
});

export const contracts = () => ({
  list: notYet('Working with apps'),
  get: notYet('Working with apps'),
  update: notYet('Working with apps'),
  delete: notYet('Working with apps'),
  duplicate: notYet('Working with apps'),
  run: notYet('Working with apps'),
  runs: notYet('Working with apps'),
  runStats: notYet('Working with apps'),
  categoriesList: notYet('Working with apps'),
  categoriesCreate: notYet('Working with apps'),
  categoriesUpdate: notYet('Working with apps'),
  categoriesDelete: notYet('Working with apps'),
});
