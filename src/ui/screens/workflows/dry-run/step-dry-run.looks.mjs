/*
 * Puts the dry-run card of a workflow step into three states, each a pair of canned answers and an
 * act played on a browser page. The answers wrap a short workflow with the step in question first.
 * The act opens that step's card and then runs it, tests it or leaves it alone; what a run brings
 * back is the fixed preview.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, invoices } from '../editor/editor-answers.mjs';

const templates = [{ id: 't', template: '# {{ input.message }}', format: 'markdown' }];
const render = sampleStep('Write the report', 'TEMPLATE_RENDER', { templates });
const fetch = sampleStep('Fetch new invoices', 'HTTP_REQUEST', { method: 'GET', url: '' });
const contract = { inputs: [{ key: 'month', type: 'string' }], outputs: [] };

const preview = {
  mode: 'executed',
  status: 'succeeded',
  outputs: { document: '# May' },
  logs: ['INFO Rendered 1 template'],
  durationMs: 12,
};
const fixture = { input: { message: 'May' }, results: {}, pinnedOutput: { document: '# May' } };
/**
 * The fixture is keyed by render.id whichever step is opened, so with fetch the list holds nothing
 * for the step on show.
 */
const answers = (opened) =>
  answersFor(invoices([opened, sampleStep('Note it', 'LOG_OUTPUT')], { contract }), {
    'workflow:debugList': () => ({ [render.id]: fixture }),
    'workflow:debugPreview': () => preview,
  });

export const address = '/workflows/look/edit?tab=steps';

const open = async (page, name) => {
  await page.getByText(name).first().hover();
  await page.getByRole('button', { name: 'Try this step' }).click();
};

export const looks = {
  opened: {
    answers: answers(render),
    act: (page) => open(page, render.name),
  },
  ran: {
    answers: answers(render),
    async act(page) {
      await open(page, render.name);
      // By key: in the smallest window, the button is below the fold.
      await page.getByRole('button', { name: 'Run node safely' }).press('Enter');
    },
  },
  refused: {
    answers: answers(fetch),
    async act(page) {
      await open(page, fetch.name);
      await page.getByRole('button', { name: 'Test step' }).click();
    },
  },
};
