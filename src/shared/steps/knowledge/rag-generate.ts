import { rules } from '#shared/steps/input-rules';
import { validateRagAnswerStep } from '#shared/steps/knowledge/rag-step-config';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

export const ragGenerateStep: StepFacts = {
  contract: {
    type: 'RAG_GENERATE',
    title: 'RAG Answer Generation',
    category: 'knowledge',
    description: 'Generates a grounded AI answer with citations.',
    inputs: {
      query: '{{ input.message }}',
      context: '{{ results.knowledgeContext }}',
      outputKey: 'ragAnswer',
    },
    requiredInputs: ['query'],
    outputs: [
      { key: 'ragAnswer', type: 'string', description: 'Grounded answer text' },
      { key: 'ragAnswerSources', type: 'array', description: 'Source document citations' },
      {
        key: 'ragAnswerGrounded',
        type: 'boolean',
        description: 'True if answer was grounded in knowledge',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'RAG Answer',
  spellings: ['RAG', 'RAGANSWER', 'RAGGENERATE', 'AUGMENTEDGENERATION'],
  namesItsResult: true,
  resultKeys: byOutputKey('ragAnswer', 'Sources', 'Grounded', 'ChunkIds', 'Scopes', 'Count'),
  validate: rules('RAG Answer', (step, label) => {
    const query = stringInput(step, 'query') || stringInput(step, 'question');
    return validateRagAnswerStep({ ...step.inputs, query }).map(({ message }) => ({
      message: `${label} step "${step.name}": ${message}`,
    }));
  }),
  agent: 'required',
  defaultInputs: {
    query: '{{ input.message }}',
    context: '{{ results.knowledgeContext }}',
    source: 'any',
    topK: '5',
    allowOutsideContext: 'false',
    outputKey: 'ragAnswer',
  },
  forModels: {
    does: 'answer using retrieved knowledge context',
    inputs: {
      query: '{{ input.message }}',
      context: '{{ results.knowledgeContext }}',
      tags: '',
      source: 'any',
      topK: '5',
      allowOutsideContext: 'false',
      outputKey: 'ragAnswer',
    },
    briefInputs: { query: '{{ input.message }}', outputKey: 'ragAnswer' },
  },
};
