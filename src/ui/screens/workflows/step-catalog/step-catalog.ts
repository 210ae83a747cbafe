import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

import type { StepCatalogEntry } from './step-entry';

/** All that the editor knows of each type of step. */
export const STEP_CATALOG: Readonly<Partial<Record<StepType, StepCatalogEntry>>> = {};

/** A type that is not described shows what its steps are for, and has no fields. */
export function stepMeta(type: StepType): StepCatalogEntry {
  return STEP_CATALOG[type] ?? undescribed(type);
}

function undescribed(type: StepType): StepCatalogEntry {
  const { title: label, description } = STEPS[type].contract;
  return { type, label, description, group: 'flow', icon: 'puzzle', color: 'var(--qx-text-muted)' };
}

/** The entries that can be added, in the order in which they are offered. */
export const ADDABLE_STEP_TYPES: readonly StepCatalogEntry[] = STEP_TYPES.map(stepMeta).filter(
  (entry) => !entry.supersededBy,
);

/** The types that run on an AI agent. */
export const AI_AGENT_STEP_TYPES: ReadonlySet<StepType> = new Set([
  'AI_PROMPT_ANALYSIS',
  'PDF_ANALYSIS',
  'IMPLEMENTATION_PLAN',
  'TASK_GENERATION',
  'TASK_EXECUTION',
  'BUILD_VERIFICATION',
  'BUG_FIXING',
  'AI_TRANSFORM',
  'DOCUMENT_CLASSIFY',
  'STRUCTURED_EXTRACT',
  'RAG_GENERATE',
  'AGENT_ROUTER',
  'SWARM_ORCHESTRATION',
  'AGENTIC_CODING',
]);
