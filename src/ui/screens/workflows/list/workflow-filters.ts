import type { WorkflowSummary } from '#shared/records/workflow';

export const ALL = 'ALL';
const DEFAULT_CATEGORY = 'General';

export interface WorkflowFilters {
  readonly search: string;
  readonly status: string;
  readonly category: string;
}

export const NO_FILTERS: WorkflowFilters = { search: '', status: ALL, category: ALL };

export const STATUS_OPTIONS = [
  { value: ALL, label: 'All statuses' },
  { value: 'ENABLED', label: 'Enabled' },
  { value: 'DISABLED', label: 'Disabled' },
];

export const categoryOf = ({ category }: WorkflowSummary): string => category || DEFAULT_CATEGORY;

export function isFiltering({ search, status, category }: WorkflowFilters): boolean {
  return search.trim() !== '' || status !== ALL || category !== ALL;
}

export function filterWorkflows(
  workflows: readonly WorkflowSummary[],
  { search, status, category }: WorkflowFilters,
): readonly WorkflowSummary[] {
  const term = search.trim().toLowerCase();
  return workflows.filter(
    (workflow) =>
      [workflow.name, workflow.category].some((text) => text.toLowerCase().includes(term)) &&
      (status === ALL || workflow.enabled === (status === 'ENABLED')) &&
      (category === ALL || categoryOf(workflow) === category),
  );
}

/** Last changed first. */
export function newestFirst(workflows: readonly WorkflowSummary[]): readonly WorkflowSummary[] {
  return workflows
    .map((workflow) => ({ workflow, time: Date.parse(workflow.updatedAt) || 0 }))
    .sort((one, other) => other.time - one.time)
    .map(({ workflow }) => workflow);
}
