/*
 * Describes the step that looks up passages matching a question and hands them on as an object and
 * as one combined text. The second result, knowledgeContext by default, is the one that the RAG
 * answer step names in its default context, so the two steps fit together without further setup.
 * Renaming the default output key or its 'Context' suffix breaks that link.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { required, rules, whole } from '#shared/steps/input-rules';
import {
  tagsField,
  documentSourceField,
  topKField,
} from '#shared/steps/knowledge/knowledge-fields';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * The number rule is built when validation runs, because the input it reads depends on the step:
 * topK if that holds a text, otherwise k. With topK '5' and k '200' it checks 5 and passes; with k
 * '200' alone it checks 200 and reports it. The upper bound is 100 here, whereas the RAG answer
 * step stops at 25.
 */
export const facts: StepFacts = {
  contract: {
    type: 'KNOWLEDGE_QUERY',
    title: 'Knowledge Query',
    category: 'knowledge',
    description: 'Queries vector database for semantic matches.',
    inputs: { query: '{{ input.message }}', topK: '5', outputKey: 'knowledge' },
    requiredInputs: ['query'],
    outputs: [
      { key: 'knowledge', type: 'object', description: 'Matching chunks under "hits"' },
      {
        key: 'knowledgeContext',
        type: 'string',
        description: 'Combined text context of matching chunks',
      },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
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
  editor: {
    group: 'ai',
    description: 'Finds the passages of your knowledge that fit a question.',
    icon: 'search',
    alsoFoundAs: 'search, find, documents, look up',
    inputs: [
      {
        key: 'query',
        label: 'Search for',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.message }}',
      },
      topKField,
      tagsField,
      documentSourceField,
      resultKeyField('knowledge'),
    ],
  },
};
