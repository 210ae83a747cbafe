import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

import { iconNamed } from '../../../kit/icon/icons';
import { STEP_GROUPS, type StepCatalogEntry } from './step-entry';

const entries = STEP_GROUPS.flatMap(({ id, hue, first = [] }) =>
  [...new Set([...first, ...STEP_TYPES])]
    .filter((type) => STEPS[type].editor.group === id)
    .map((type): StepCatalogEntry => {
      const { editor, draftName, contract } = STEPS[type];
      return {
        label: draftName ?? contract.title,
        ...editor,
        type,
        icon: iconNamed(editor.icon),
        // As light and as strong as the theme has its colours.
        color: `oklch(from var(--qx-info) l c ${hue})`,
      };
    }),
);

const entryOf = new Map(entries.map((entry) => [entry.type, entry]));

/** All that the editor knows of a type of step. */
export function stepMeta(type: StepType): StepCatalogEntry {
  const entry = entryOf.get(type);
  if (!entry) throw new Error(`The steps of type ${type} are in no group.`);
  return entry;
}

/** The types that can be added, in the order in which they are offered. */
export const ADDABLE_STEP_TYPES: readonly StepCatalogEntry[] = entries.filter(
  (entry) => !entry.supersededBy,
);

/** The types that run on an AI agent. */
export const AI_AGENT_STEP_TYPES: ReadonlySet<StepType> = new Set(
  STEP_TYPES.filter((type) => STEPS[type].agent),
);
