import type { StepType } from '#shared/step-types';

/** Types whose work is still to be built. Their steps can be set up, and a run stops at them. */
const COMING_STEP_TYPES = [
  'MCP_TOOL',
  'DATABASE_FETCH',
  'DATABASE_INSERT',
  'DATABASE_UPDATE',
  'DATABASE_DELETE',
  'DATABASE_SQL',
  // Its handler is there. The worker that reads documents is not.
  'PDF_ANALYSIS',
  'DOCUMENT_CLASSIFY',
  'STRUCTURED_EXTRACT',
  'DATA_VALIDATE',
  'TABLE_TRANSFORM',
  'DOCUMENT_COMPARE',
  'DOCUMENT_EXPORT',
  'QR_CODE',
  'KNOWLEDGE_INGEST',
  'KNOWLEDGE_QUERY',
  'RAG_GENERATE',
  'KNOWLEDGE_CLEANUP',
  'EMAIL_SEND',
  'CHANNEL_REPLY',
] as const satisfies readonly StepType[];
export type ComingStepType = (typeof COMING_STEP_TYPES)[number];

const coming: ReadonlySet<StepType> = new Set(COMING_STEP_TYPES);

export const isComing = (type: StepType): boolean => coming.has(type);

export const COMING_STEP_NOTE =
  'Steps of this type are not part of this version of Orvane yet. You can set them up, but not run them.';
