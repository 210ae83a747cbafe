import { required, rules, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

export const knowledgeQueryStep: StepFacts = {
  contract: {
    type: 'KNOWLEDGE_QUERY',
    title: 'Knowledge Query',
    category: 'knowledge',
    description: 'Queries vector database for semantic matches.',
    inputs: { query: '{{ input.message }}', topK: '5', outputKey: 'knowledge' },
    requiredInputs: ['query'],
    outputs: [
      { key: 'knowledge', type: 'array', description: 'Retrieved matching chunks array' },
      {
        key: 'knowledgeContext',
        type: 'string',
        description: 'Combined text context of matching chunks',
      },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  comesLater: true,
  draftName: 'Query Knowledge',
  spellings: ['KNOWLEDGEQUERY', 'QUERYKNOWLEDGE', 'SEMANTICQUERY'],
  namesItsResult: true,
  resultKeys: byOutputKey('knowledge', 'Context'),
  validate: rules('Knowledge query', required('query', 'requires a query.'), (step, label) =>
    whole(stringInput(step, 'topK') ? 'topK' : 'k', 1, 100)(step, label),
  ),
  defaultInputs: { query: '{{ input.message }}', source: 'any', topK: '5', outputKey: 'knowledge' },
  forModels: {
    does: 'retrieve relevant knowledge chunks',
    inputs: {
      query: '{{ input.message }}',
      tags: '',
      source: 'any|file|manual|lesson|url',
      topK: '5',
      outputKey: 'knowledge',
    },
    briefInputs: { query: '{{ input.message }}', topK: '5' },
  },
};
