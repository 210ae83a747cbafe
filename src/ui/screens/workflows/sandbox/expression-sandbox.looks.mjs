/*
 * Lists the states in which the sandbox dialog is to be seen. The looks share one set of answers,
 * and each has an act that opens the dialog from the editor's menu and brings it into its state.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, chooseInMenu, invoices } from '../editor/editor-answers.mjs';

const named = (resultKey) => ({ outputs: { resultKey } });
const answers = answersFor(
  invoices(
    [
      sampleStep('fetch', 'HTTP_REQUEST', {}, named('invoices')),
      sampleStep('write', 'TEMPLATE_RENDER', {}, named('report')),
    ],
    { variables: { region: 'riyadh_central' } },
  ),
);

const open = (page) => chooseInMenu(page, 'Expression Sandbox');
const type = (label, text) => async (page) => {
  await open(page);
  await page.getByLabel(label).fill(text);
};

export const address = '/workflows/look/edit';

export const looks = {
  opened: { answers, act: open },
  data: {
    answers,
    act: async (page) => {
      await open(page);
      await page.getByRole('button', { name: 'Previous Step Output' }).click();
    },
  },
  refused: { answers, act: type('Expression to preview', '{{ results.invoices > 1 }}') },
  'no-json': { answers, act: type('Sample context as JSON', '{ "input": ') },
  long: {
    answers,
    act: async (page) => {
      // Five characters 100,000 times make 500,000, far beyond the 20,000 that the dialog draws,
      // so the shortened result is seen.
      const words = { text: 'word '.repeat(100_000) };
      await type('Sample context as JSON', JSON.stringify({ results: words }))(page);
      // Filled directly, as type would open the menu again.
      await page.getByLabel('Expression to preview').fill('{{ results }}');
    },
  },
};
