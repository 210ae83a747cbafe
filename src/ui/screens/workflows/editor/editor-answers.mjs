import { sampleWorkflow } from '#shared/workflow/samples';

/** What the editor is told, for the looks of all that can be opened in it. */

export const invoices = (steps = [], more = {}) =>
  sampleWorkflow(steps, { id: 'look', name: 'Invoices', workflowVersion: '1.4.2', ...more });

const NOTHING = [
  'workflow:list',
  'workflow:history',
  'knowledge:list',
  'secrets:list',
  'dataSources:list',
  'apps:templates:list',
  'connectors:list',
  'connectors:tools',
  'integrations:list',
  'integrations:connector-provenance-list',
];

/** Chooses what the menu of the open workflow has. */
export async function chooseInMenu(page, entry) {
  await page.getByRole('button', { name: 'More for this workflow' }).click();
  await page.getByRole('menuitem', { name: entry }).click();
}

export const answersFor = (workflow, more = {}) => ({
  ...Object.fromEntries(NOTHING.map((channel) => [channel, () => []])),
  'workflow:get': () => workflow,
  'marketplace:sourceLockInfo': () => null,
  ...more,
});
