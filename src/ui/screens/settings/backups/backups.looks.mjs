/*
 * Sets up the backups tab for pictures of four situations: after an export, with an open menu,
 * without backups, and with a list that fails to load. Each look pairs bridge answers with an
 * optional action on the page.
 */
import { stored } from '../settings.looks.mjs';

export { stored };

/**
 * Goes back one day per index, newest first. Index 5 gives day 0 of March, which Date.UTC turns
 * into 28 February.
 */
const backup = (index) => {
  const createdAt = new Date(Date.UTC(2027, 2, 5 - index, 3, 0, 12)).toISOString();
  const id = `backup-${createdAt.replace(/[:.]/g, '-')}`;
  return {
    id,
    createdAt,
    // One of them was made by a restore.
    contents: index === 1 ? ['database'] : ['database', 'workflows', 'settings', 'logs'],
    sizeBytes: 3_536_000 * (31 - index),
    path: `/home/ada/.orvane/backups/${id}`,
  };
};
/**
 * With 31 backups the size factor runs from 31 down to 1, so no size is zero.
 */
const answers = {
  'backup:list': () => Array.from({ length: 31 }, (_, index) => backup(index)),
  'backup:exportSelected': ({ target }) => ({
    path: `/home/ada/.orvane/backups/orvane-export-${target}-2027-03-05T13-03-00-000Z.json`,
    summary: `Exported 12 ${target} items to orvane-export-${target}-2027-03-05T13-03-00-000Z.json`,
    exportedCount: 12,
  }),
};

export const address = '/settings?tab=backups';

export const looks = {
  full: { answers, act: (page) => page.getByText('Export Workflows').click() },
  menu: { answers, act: (page) => page.getByLabel('Restore a part').first().click() },
  empty: { answers: { 'backup:list': () => [] } },
  failed: {
    answers: {
      'backup:list': () => {
        throw new Error('The folder of the backups cannot be read.');
      },
    },
  },
};
