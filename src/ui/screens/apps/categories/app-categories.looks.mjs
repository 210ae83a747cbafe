/**
 * Supplies the data for the looks of the category screen. Apps point to categories by index, which
 * gives counts of 2, 1, 0 and 3.
 */
const NAMES = ['Support', 'Finance', 'Everything that customs wants to know', 'People'];
const answers = {
  'apps:categories:list': () => NAMES.map((name, index) => ({ id: `C${index}`, name })),
  'apps:list': () => [0, 0, 1, 3, 3, 3].map((index) => ({ id: `${index}`, category: `C${index}` })),
};

export const address = '/apps/categories';

export const looks = {
  content: { answers, act: (page) => page.getByText('Finance').hover() },
  empty: { answers: { 'apps:categories:list': () => [], 'apps:list': () => [] } },
};
