/*
 * Describes the looks of the publishing dialog, opened from the menu of a workflow's editor. All
 * share one workflow and one set of answers, and each look but the first replaces a single answer.
 */
import { sampleStep } from '#shared/workflow/samples';

import {
  answersFor,
  chooseInMenu,
  invoices,
} from '../../screens/workflows/editor/editor-answers.mjs';

const description = 'Reads what came in over night and tells the accountant.';
const workflow = invoices([sampleStep('Read them', 'STRUCTURED_EXTRACT')], { description });

const answers = answersFor(workflow, {
  'workflow:marketplaceBundle': () => '{}',
  'marketplace:categories': () => [{ id: 'finance', name: 'Finance', description: '' }],
  'marketplace:publicationInfo': () => null,
});

const open = (page) => chooseInMenu(page, 'Publish');

export const address = '/workflows/look/edit';

/**
 * In turn these show a new item, a bundle whose keys gave way to placeholders, a workflow
 * published before as 1.2.9, for which the dialog offers 1.2.10, and a lookup that fails.
 */
export const looks = {
  first: { answers, act: open },
  keys: {
    answers: {
      ...answers,
      'workflow:marketplaceBundle': () =>
        '{"inputs":{"url":"https://a.example?api_key=[enter your own key]","authToken":"[enter your own key]"}}',
    },
    act: open,
  },
  again: {
    answers: {
      ...answers,
      'marketplace:publicationInfo': () => ({ itemId: 'IT1', lastPublishedVersion: '1.2.9' }),
    },
    act: open,
  },
  unknown: {
    answers: {
      ...answers,
      'marketplace:publicationInfo': () => {
        throw new Error('The marketplace could not be reached.');
      },
    },
    act: open,
  },
};
