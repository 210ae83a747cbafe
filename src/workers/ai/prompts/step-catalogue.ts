import { STEP_TYPES, type StepType } from '#shared/step-types';
import type { ModelText } from '#shared/steps/step-facts';
import { STEPS } from '#shared/steps/steps';

/** The order in which a model reads about the steps. Types that are not named come after them. */
const FIRST: readonly StepType[] = [
  'AI_PROMPT_ANALYSIS',
  'IMPLEMENTATION_PLAN',
  'TASK_GENERATION',
  'TASK_QUEUE_LOAD',
  'TASK_EXECUTION',
  'AGENTIC_CODING',
  'BUILD_VERIFICATION',
  'BUG_FIXING',
  'SECURITY_SCAN',
  'REPOSITORY_CLONE',
  'GIT_INSPECT',
  'GIT_PUSH',
  'GITHUB_PAGES_DEPLOY',
  'PDF_ANALYSIS',
  'AI_TRANSFORM',
  'KNOWLEDGE_INGEST',
  'KNOWLEDGE_QUERY',
  'RAG_GENERATE',
  'DOCUMENT_CLASSIFY',
  'STRUCTURED_EXTRACT',
  'DATA_VALIDATE',
  'TABLE_TRANSFORM',
  'DOCUMENT_COMPARE',
  'KNOWLEDGE_CLEANUP',
  'AGENT_ROUTER',
  'DATA_MAPPING',
  'VARIABLE_SET',
  'HTTP_REQUEST',
  'TEMPLATE_RENDER',
  'DOCUMENT_EXPORT',
  'QR_CODE',
  'FOREACH',
  'LOG_OUTPUT',
  'DELAY',
  'NOTIFICATION',
  'EMAIL_SEND',
  'CHANNEL_REPLY',
  'HUMAN_APPROVAL',
  'CONDITION',
  'SWITCH',
];

/** Examples that are shown once more in short. New types need none. */
const COMPACT: readonly StepType[] = [
  'AI_PROMPT_ANALYSIS',
  'DATA_MAPPING',
  'REPOSITORY_CLONE',
  'PDF_ANALYSIS',
  'KNOWLEDGE_INGEST',
  'KNOWLEDGE_QUERY',
  'RAG_GENERATE',
  'DOCUMENT_CLASSIFY',
  'STRUCTURED_EXTRACT',
  'DATA_VALIDATE',
  'TABLE_TRANSFORM',
  'DOCUMENT_COMPARE',
  'KNOWLEDGE_CLEANUP',
  'IMPLEMENTATION_PLAN',
  'TASK_GENERATION',
  'TASK_QUEUE_LOAD',
  'TASK_EXECUTION',
  'BUILD_VERIFICATION',
  'BUG_FIXING',
  'SECURITY_SCAN',
  'NOTIFICATION',
  'HTTP_REQUEST',
  'CONDITION',
  'SWITCH',
];

/** No type of step: it takes what a model could not express with one. */
const LAST_RESORT: ModelText = {
  does: 'last resort only when no supported step fits',
  inputs: { note: 'what the step should do' },
};

export const catalogueLines = [
  ...textsOf([...new Set([...FIRST, ...STEP_TYPES])]),
  ['CUSTOM', LAST_RESORT] as const,
].map(([type, { does, inputs }]) =>
  inputs
    ? `${type} - ${does}. inputs: ${JSON.stringify(inputs)}`
    : `${type} - ${does}. Uses branches only; inputs must be {}.`,
);

export const compactLines = textsOf(COMPACT).map(
  ([type, { does, inputs, briefInputs = inputs }]) => {
    const rest = briefInputs
      ? `inputs: ${JSON.stringify(briefInputs)}`
      : 'Uses "branches" (no inputs).';
    return `- ${type} — ${does}. ${rest}`;
  },
);

function textsOf(types: readonly StepType[]): (readonly [type: string, text: ModelText])[] {
  return types.flatMap((type) => {
    const text = STEPS[type].forModels;
    return text ? [[type, text] as const] : [];
  });
}
