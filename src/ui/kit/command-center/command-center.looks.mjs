/**
 * Describes the command center in four situations, each a set of made-up answers by channel and an
 * `act` that brings the page there by keyboard. The three that have tasks share the same 500.
 */
const STATUSES = ['COMPLETED', 'FAILED', 'CANCELLED'];
const NAMES = [
  'Sort the invoices',
  'Nightly deploy',
  'Answer the mail of the week',
  'Überprüfung der Verträge',
  'A task whose name goes on and on, as names do that were taken from the first line of a prompt',
];

/**
 * Five names and three statuses take turns, so every name meets every status: `TK1` is "Nightly
 * deploy 1" and FAILED, which "failed deploy" looks for. Descriptions fall on each third task, the
 * COMPLETED ones.
 */
const tasks = Array.from({ length: 500 }, (_, index) => ({
  id: `TK${index}`,
  name: `${NAMES[index % NAMES.length]} ${index}`,
  description: index % 3 ? '' : 'Reads every file of the folder and writes what it found',
  status: STATUSES[index % STATUSES.length],
  source: 'user',
}));

const answers = { 'logs:get': () => [], 'task:list': () => tasks };
const open = (page) => page.keyboard.press('Control+k');
/**
 * Returns a function of the page, so that a look can hold the search as its `act`.
 */
const search = (text) => async (page) => {
  await open(page);
  await page.getByRole('combobox', { name: 'Search Orvane' }).pressSequentially(text);
};

export const address = '/logs';

export const looks = {
  content: { answers, act: open },
  search: { answers, act: search('failed deploy') },
  nothing: { answers, act: search('zebra') },
  partial: {
    answers: {
      'task:list': () => {
        throw new Error('Busy.');
      },
    },
    act: open,
  },
};
