import type { StepGroupId } from '#shared/steps/step-editor';

import { ADDABLE_STEP_TYPES } from './step-catalog';
import { STEP_GROUPS, type StepCatalogEntry } from './step-entry';

export type StepFilter = StepGroupId | 'all';

/** The groups that have steps to add. */
export const ADDABLE_GROUPS = STEP_GROUPS.map((group) => ({
  ...group,
  steps: ADDABLE_STEP_TYPES.filter((entry) => entry.group === group.id),
})).filter((group) => group.steps.length > 0);

/** What is searched of each type: its names, in everyday words too, and all that is said about it. */
const searched = new Map(
  ADDABLE_GROUPS.flatMap((group) =>
    group.steps.map((entry) => {
      const presets = (entry.presets ?? []).flatMap(({ label, description }) => [
        label,
        description,
      ]);
      const names = [entry.label, entry.alsoFoundAs ?? ''];
      return [
        entry,
        {
          names: names.map((text) => ` ${text.toLowerCase()}`),
          about: [entry.description, ...presets, group.label].join('\n').toLowerCase(),
        },
      ];
    }),
  ),
);

/** The smaller, the better: its own name first, then other names, then what only mentions it. */
function rankOf(entry: StepCatalogEntry, query: string): number | undefined {
  const { names = [], about = '' } = searched.get(entry) ?? {};
  if (names[0]?.startsWith(` ${query}`)) return 0;
  if (names.some((name) => name.includes(` ${query}`))) return 1;
  return names[0]?.includes(query) || about.includes(query) ? 2 : undefined;
}

/** Nothing is found without a search. */
export function findSteps(text: string, filter: StepFilter): readonly StepCatalogEntry[] {
  const query = text.trim().toLowerCase();
  if (!query) return [];
  return ADDABLE_STEP_TYPES.filter((entry) => filter === 'all' || entry.group === filter)
    .map((entry) => ({ entry, rank: rankOf(entry, query) }))
    .filter(({ rank }) => rank !== undefined)
    .sort((one, other) => (one.rank ?? 0) - (other.rank ?? 0))
    .map(({ entry }) => entry);
}
