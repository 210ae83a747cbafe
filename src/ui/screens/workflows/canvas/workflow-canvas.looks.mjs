/*
 * Sets up the workflow canvas in a number of states to be looked at: empty, with the step
 * catalogue open, with branches, zoomed out, with an open step, and very long. Each look pairs the
 * answers for one workflow with an optional run of clicks on the page at the shared address.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, invoices } from '../editor/editor-answers.mjs';

/**
 * The id falls back to the kind when there is no label: lane('', 'else') gets the id 'else',
 * lane('Travel', 'when') gets 'Travel'. Lanes of one step therefore need different labels.
 */
const lane = (label, kind, steps = []) => ({ id: label || kind, label, kind, steps });

const branching = invoices([
  sampleStep('Fetch new invoices', 'HTTP_REQUEST'),
  sampleStep('Read amounts and dates out of every attached document', 'STRUCTURED_EXTRACT'),
  sampleStep(
    'Is it a large one?',
    'CONDITION',
    {},
    {
      dependsOn: ['Fetch new invoices'],
      branches: [
        lane('Above 10,000', 'when', [
          sampleStep('Ask the accountant', 'NOTIFICATION'),
          sampleStep('Wait a day', 'DELAY', {}, { order: 2, enabled: false }),
        ]),
        lane('', 'else', [sampleStep('Book it', 'TABLE_TRANSFORM')]),
      ],
    },
  ),
  sampleStep(
    'For each line',
    'LOOP_STEPS',
    {},
    { loopBody: [sampleStep('Note the line', 'VARIABLE_SET')] },
  ),
  sampleStep(
    'Which kind?',
    'SWITCH',
    {},
    { branches: [lane('Travel', 'when'), lane('Food', 'when'), lane('', 'else')] },
  ),
  sampleStep('Write the report', 'TEMPLATE_RENDER'),
]);

const types = ['HTTP_REQUEST', 'AI_TRANSFORM', 'VARIABLE_SET', 'TABLE_TRANSFORM', 'NOTIFICATION'];
/**
 * The types repeat after five steps: number 1 and number 6 are both HTTP_REQUEST.
 */
const long = invoices(
  Array.from({ length: 500 }, (_, index) =>
    sampleStep(`Step number ${index + 1}`, types[index % types.length]),
  ),
);

export const address = '/workflows/look/edit';

const onCanvas = (definition, act) => ({
  answers: answersFor(definition),
  act: async (page) => {
    // Waits before the clicks begin, also for looks that have none.
    await page.waitForTimeout(300);
    await act?.(page);
  },
});

export const looks = {
  empty: onCanvas(invoices()),
  catalogue: onCanvas(invoices(), (page) =>
    page.getByRole('button', { name: 'Add the first step' }).click(),
  ),
  found: onCanvas(invoices(), async (page) => {
    await page.getByRole('button', { name: 'Add the first step' }).click();
    await page.getByLabel('Search step types').fill('mail');
  }),
  branches: onCanvas(branching),
  overview: onCanvas(branching, async (page) => {
    // One click after another, each awaited, so that five zoom steps add up.
    for (let press = 0; press < 5; press += 1) await page.getByLabel('Zoom out').click();
  }),
  open: onCanvas(branching, (page) => page.getByText('Fetch new invoices').first().click()),
  long: onCanvas(long),
};
