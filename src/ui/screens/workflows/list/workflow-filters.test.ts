/*
 * Checks the filters, the sort order and the category choices of the list against four small
 * records. One helper builds a record and another reduces a result to its names, so an expectation
 * shows both what was found and in which order.
 */
import type { WorkflowSummary } from '#shared/records/workflow';

import { filterRecords, openFilters } from '../../../kit/collection/filters';
import { categoryOptions } from '../workflow-choices';
import { WORKFLOW_FILTERS, categoryOf, newestFirst } from './workflow-filters';

/**
 * The day is put behind a 0, so only 1 to 9 give a valid date.
 */
const workflow = (
  name: string,
  category: string,
  day: number,
  enabled = true,
): WorkflowSummary => ({
  id: name,
  name,
  version: '1.0.0',
  category,
  enabled,
  stepCount: 1,
  requiresAi: false,
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: `2027-01-0${day}T00:00:00.000Z`,
});
/**
 * "dev" is in the name of the first and in the category of the second. Mail has no category, and
 * two records share day 3 to make a tie.
 */
const workflows = [
  workflow('DevOps build', 'Finance', 1),
  workflow('Invoices', 'Development', 3, false),
  workflow('Mail', '', 2),
  workflow('Survey', 'Research', 3),
];
const names = (found: readonly WorkflowSummary[]) => found.map(({ name }) => name);

it.each([
  [{ search: ' DEV ' }, ['DevOps build', 'Invoices']],
  [{ search: '   ' }, ['DevOps build', 'Invoices', 'Mail', 'Survey']],
  [{ category: 'General' }, ['Mail']],
  [{ status: 'DISABLED' }, ['Invoices']],
  [{ status: 'ENABLED', search: 'dev' }, ['DevOps build']],
])('filters by %o', (filters, expected) => {
  const values = { ...openFilters(WORKFLOW_FILTERS), ...filters };
  expect(names(filterRecords(workflows, WORKFLOW_FILTERS, values))).toEqual(expected);
});

it('sorts by the last change', () => {
  // Invoices and Survey changed on the same day and keep their given order, because sorting is
  // stable.
  expect(names(newestFirst(workflows))).toEqual(['Invoices', 'Survey', 'Mail', 'DevOps build']);
});

it('offers each category once, those that only stored workflows have last', () => {
  const options = categoryOptions(workflows.map(categoryOf)).map(({ label }) => label);
  expect([options[0], options.at(-1)]).toEqual(['General', 'Research']);
  expect(new Set(options).size).toBe(options.length);
});
