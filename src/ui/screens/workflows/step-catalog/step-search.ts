import type { StepGroupId } from '#shared/steps/step-editor';

import { ADDABLE_STEP_TYPES } from './step-catalog';
import { STEP_GROUPS, type StepCatalogEntry } from './step-entry';

export type StepFilter = StepGroupId | 'all';

/** The groups that have steps to add. */
export const ADDABLE_GROUPS = STEP_GROUPS.map((group) => ({
  ...group,
  steps: ADDABLE_STEP_TYPES.filter((entry) => entry.group === group.id),
})).filter((group) => group.steps.length > 0);

/** What the search finds in each type: also the names of its presets and of its group. */
const searched = new Map(
  ADDABLE_GROUPS.flatMap((group) =>
    group.steps.map((entry) => {
      const presets = entry.presets ?? [];
      const texts = [entry, ...presets].flatMap(({ label, description }) => [label, description]);
      return [entry, [...texts, group.label].map((text) => text.toLowerCase())];
    }),
  ),
);

/** Nothing is found without a search. */
export function findSteps(text: string, filter: StepFilter): readonly StepCatalogEntry[] {
  const query = text.trim().toLowerCase();
  if (!query) return [];
  return ADDABLE_STEP_TYPES.filter(
    (entry) =>
      (filter === 'all' || entry.group === filter) &&
      searched.get(entry)?.some((words) => words.includes(query)),
  );
}
