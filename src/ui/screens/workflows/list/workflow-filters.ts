/*
 * Defines how the workflow list is narrowed and ordered. The choices of the category filter and
 * its matching use the same fallback, so a workflow stored without a category is offered and found
 * under the default one.
 */
import type { WorkflowSummary } from '#shared/records/workflow';

import type { CollectionFilters } from '../../../kit/collection/filters';
import { categoryOptions } from '../workflow-choices';

const DEFAULT_CATEGORY = 'General';

export const categoryOf = ({ category }: WorkflowSummary): string => category || DEFAULT_CATEGORY;

export const WORKFLOW_FILTERS: CollectionFilters<
  WorkflowSummary,
  'search' | 'category' | 'status'
> = {
  search: {
    kind: 'search',
    label: 'Search by name',
    placeholder: 'Search by name or category',
    // The line break keeps the two texts apart, so a search can't match the end of the name joined
    // to the start of the category.
    text: ({ name, category }) => `${name}\n${category}`,
  },
  category: {
    kind: 'choice',
    label: 'Category',
    all: 'All categories',
    options: (workflows) => categoryOptions(workflows.map(categoryOf)),
    matches: (workflow, category) => categoryOf(workflow) === category,
  },
  status: {
    kind: 'choice',
    label: 'Status',
    all: 'All statuses',
    options: [
      { value: 'ENABLED', label: 'Enabled' },
      { value: 'DISABLED', label: 'Disabled' },
    ],
    // For DISABLED the comparison in brackets is false, so exactly the workflows with enabled set
    // to false match.
    matches: ({ enabled }, status) => enabled === (status === 'ENABLED'),
  },
};

/** Last changed first. */
export function newestFirst(workflows: readonly WorkflowSummary[]): readonly WorkflowSummary[] {
  // An unreadable date parses to NaN, which would upset the comparison. It counts as 0 instead and
  // goes last. Mapping first also makes a new array, so the sort leaves the caller's untouched.
  return workflows
    .map((workflow) => ({ workflow, time: Date.parse(workflow.updatedAt) || 0 }))
    .sort((one, other) => other.time - one.time)
    .map(({ workflow }) => workflow);
}
