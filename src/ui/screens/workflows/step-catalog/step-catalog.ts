import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

import { aiSteps, knowledgeSteps } from './ai-steps';
import { autonomousSteps, codeQualitySteps, pipelineSteps } from './coding-steps';
import { communicationSteps } from './communication-steps';
import { dataSteps } from './data-steps';
import { flowSteps } from './flow-steps';
import { gitSteps } from './git-steps';
import { integrationSteps } from './integration-steps';
import {
  STEP_GROUPS,
  type StepCatalogEntry,
  type StepDescription,
  type StepGroupId,
} from './step-entry';

const STEPS_OF_GROUP: Readonly<Record<StepGroupId, readonly StepDescription[]>> = {
  autonomous: autonomousSteps,
  pipeline: pipelineSteps,
  git: gitSteps,
  ai: [...aiSteps, ...knowledgeSteps],
  'code-quality': codeQualitySteps,
  communication: communicationSteps,
  data: dataSteps,
  integrations: integrationSteps,
  flow: flowSteps,
};

/** The hue in which the icons of a group stand out. */
const HUES: Readonly<Record<StepGroupId, number>> = {
  autonomous: 300,
  pipeline: 275,
  git: 45,
  ai: 325,
  'code-quality': 150,
  communication: 220,
  data: 190,
  integrations: 250,
  flow: 85,
};

const entryOf = (step: StepDescription, group: StepGroupId): StepCatalogEntry => ({
  label: STEPS[step.type].draftName ?? STEPS[step.type].contract.title,
  ...step,
  group,
  // As light and as strong as the theme has its colours.
  color: `oklch(from var(--qx-info) l c ${HUES[group]})`,
});

const entries = STEP_GROUPS.flatMap(({ id }) =>
  STEPS_OF_GROUP[id].map((step) => entryOf(step, id)),
);

/** All that the editor knows of each type of step, in the order in which the types are offered. */
export const STEP_CATALOG: Readonly<Partial<Record<StepType, StepCatalogEntry>>> =
  Object.fromEntries(entries.map((entry) => [entry.type, entry]));

/** Of a type that nobody described, its purpose is known all the same. */
export function stepMeta(type: StepType): StepCatalogEntry {
  const { description } = STEPS[type].contract;
  return STEP_CATALOG[type] ?? entryOf({ type, description, icon: 'puzzle' }, 'flow');
}

/** The types that can be added. */
export const ADDABLE_STEP_TYPES: readonly StepCatalogEntry[] = entries.filter(
  (entry) => !entry.supersededBy,
);

/** The types that run on an AI agent. */
export const AI_AGENT_STEP_TYPES: ReadonlySet<StepType> = new Set(
  STEP_TYPES.filter((type) => STEPS[type].agent),
);
