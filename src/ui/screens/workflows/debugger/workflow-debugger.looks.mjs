/*
 * Sets up the states in which the workflow debugger is looked at, from sample data, canned answers
 * for the IPC channels and the clicks that lead there. Each look pairs its answers with an act
 * that takes the page to the wanted state; runStep builds on open.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, invoices } from '../editor/editor-answers.mjs';

const tell = sampleStep('Tell the team', 'NOTIFICATION', {}, { enabled: false });
const workflow = invoices([
  sampleStep('Write the monthly report', 'TEMPLATE_RENDER'),
  sampleStep('Fetch new invoices', 'HTTP_REQUEST'),
  sampleStep(
    'Is it a large one?',
    'CONDITION',
    {},
    { branches: [{ id: 'a', label: 'a', kind: 'else', steps: [tell] }] },
  ),
]);

/**
 * Beside the outputs of succeeded, this shows all four statuses: report is the same, count changes
 * from 2 to 1, old is removed and total is added.
 */
const fixture = {
  input: { message: 'Report for May', params: { month: '2027-05' } },
  results: { invoices: [{ id: 'A-1', total: 120 }] },
  pinnedOutput: { report: '# May\n\nOne invoice.', count: 2, old: true },
  updatedAt: '2027-01-01T00:00:00.000Z',
};
/**
 * Varies the rows: of the runs 1 to 4, number 3 has failed (3 % 4 is 3) and number 2 has no
 * completion time.
 */
const run = (index) => ({
  taskId: `t${index}`,
  taskName: `Invoices of week ${index}`,
  taskStatus: 'COMPLETED',
  attempt: 1,
  stepStatus: index % 4 === 3 ? 'FAILED' : 'SUCCEEDED',
  completedAt: index === 2 ? null : `2027-05-0${index}T14:05:00.000Z`,
});
const succeeded = {
  mode: 'executed',
  status: 'succeeded',
  outputs: { report: '# May\n\nOne invoice.', count: 1, total: { sum: 120, currency: 'EUR' } },
  logs: ['INFO Rendered 1 template', 'DEBUG report: 18 characters'],
  durationMs: 12,
};
const failed = {
  ...succeeded,
  status: 'failed',
  outputs: {},
  error: 'The template ends within a block. Close {% if %} with {% endif %}.',
};

/**
 * Fixtures are keyed by step id, which is the first argument of sampleStep. Just the first step
 * has one.
 */
const answers = answersFor(workflow, {
  'workflow:debugList': () => ({ 'Write the monthly report': fixture }),
  'workflow:debugHistory': () => [1, 2, 3, 4].map(run),
  'workflow:debugPreview': () => succeeded,
});

export const address = '/workflows/look/edit?tab=steps';

const open = async (page) => {
  await page.getByRole('button', { name: 'Test & Debug' }).click();
  await page.waitForSelector('qx-workflow-debugger .columns');
};
const runStep = async (page) => {
  await open(page);
  await page.getByRole('button', { name: 'Run isolated preview' }).click();
};

/**
 * Later keys win over the spread ones, so failed and many each replace a single answer and keep
 * the rest.
 */
export const looks = {
  opened: { answers, act: open },
  compared: { answers, act: runStep },
  failed: { answers: { ...answers, 'workflow:debugPreview': () => failed }, act: runStep },
  empty: {
    answers: answersFor(invoices(), {
      'workflow:debugList': () => ({}),
      'workflow:debugHistory': () => [],
    }),
    act: open,
  },
  many: {
    answers: {
      ...answers,
      'workflow:get': () =>
        invoices(
          Array.from({ length: 500 }, (_, index) =>
            sampleStep(`Step number ${index + 1}`, 'LOG_OUTPUT'),
          ),
        ),
    },
    act: open,
  },
};
