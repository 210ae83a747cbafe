/*
 * Joins apps with the workflows, forms and categories that they refer to by id, and tells how the
 * resulting rows are searched and filtered. listApps looks up the names, and decides for each app
 * whether something stands in the way of running it, so that cards and run buttons only have to
 * show the answer. Nothing here loads or keeps data: the caller passes in what it has, and has to
 * call again when that changes.
 */
import type { AppCategory, AppDefinition, AppFormDefinition } from '#shared/records/app';
import type { WorkflowSummary } from '#shared/records/workflow';

import type { CollectionFilters } from '../../../kit/collection/filters';

/** An app with the names of what belongs to it. What can't be found has an empty name. */
export interface ListedApp {
  /**
   * Repeats app.id, as the name below repeats app.name, so that the list can identify and name a
   * row without reaching into the app.
   */
  readonly id: string;
  readonly name: string;
  readonly app: AppDefinition;
  readonly workflowName: string;
  readonly formName: string;
  readonly categoryName: string;
  /** Why it can't run, and what to do about it; or an empty text. */
  readonly obstacle: string;
}

interface Surroundings {
  readonly workflows: readonly WorkflowSummary[];
  readonly forms: readonly AppFormDefinition[];
  readonly categories: readonly AppCategory[];
}

export function listApps(
  apps: readonly AppDefinition[],
  { workflows, forms, categories }: Surroundings,
): ListedApp[] {
  // The maps are built once per call, so each app costs three lookups instead of three searches
  // through the lists.
  const workflowOf = byId(workflows);
  const formOf = byId(forms);
  const categoryOf = byId(categories);
  return apps.map((app) => {
    const workflow = workflowOf.get(app.workflowId);
    const form = formOf.get(app.formId ?? '');
    return {
      id: app.id,
      name: app.name,
      app,
      workflowName: workflow?.name ?? '',
      formName: form?.name ?? '',
      categoryName: categoryOf.get(app.category ?? '')?.name ?? '',
      obstacle: unrunnableReason(app, workflow, form),
    };
  });
}

/**
 * If two items share an id, the later one wins.
 */
const byId = <Item extends { readonly id: string }>(
  items: readonly Item[],
): ReadonlyMap<string, Item> => new Map(items.map((item) => [item.id, item]));

/**
 * The first obstacle found is the one told, so the order is that in which the user has to act. A
 * disabled app with a missing workflow says "Enable this app…" first, and "Choose a valid
 * workflow…" once it is enabled. Each existence check must stay before the check of `enabled` on
 * the same record, which would throw on undefined.
 */
function unrunnableReason(
  app: AppDefinition,
  workflow: WorkflowSummary | undefined,
  form: AppFormDefinition | undefined,
): string {
  if (!app.enabled) return 'Enable this app before running it.';
  if (!workflow) return 'Choose a valid workflow before running this app.';
  if (!workflow.enabled) return 'Enable the linked workflow before running this app.';
  if (!form) return 'Choose a valid form before running this app.';
  if (!form.enabled) return 'Enable the linked form before running this app.';
  return '';
}

export const appFilters = (
  categories: () => readonly AppCategory[],
): CollectionFilters<ListedApp, 'search' | 'category'> => ({
  search: {
    kind: 'search',
    label: 'Search apps',
    placeholder: 'Search by name, workflow or form',
    // A missing description adds nothing but a space, as join() turns undefined and null into
    // empty text. The name of the category is not searched.
    text: ({ app, workflowName, formName }) =>
      [app.name, app.description, workflowName, formName].join(' '),
  },
  category: {
    kind: 'choice',
    label: 'Category',
    all: 'All',
    asChips: true,
    // Reads the categories when called, not when the filters are made, so categories that load
    // later are offered too.
    options: () => categories().map(({ id, name }) => ({ value: id, label: name })),
    // Compares ids, because the options above carry the id as their value and the name only as
    // their label.
    matches: ({ app }, category) => app.category === category,
  },
});
