import type { StepType } from '#shared/step-types';

/** Steps that only turn data into other data. They are tried out without asking. */
export const WORKFLOW_DEBUG_SAFE_STEP_TYPES: readonly StepType[] = [
  'DATA_MAPPING',
  'TEMPLATE_RENDER',
  'VARIABLE_SET',
  'DATA_VALIDATE',
  'TABLE_TRANSFORM',
  'DOCUMENT_COMPARE',
  'MERGE',
  'LOG_OUTPUT',
];
