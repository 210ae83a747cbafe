/*
 * Declares the steps that fill, query and tidy a knowledge base, and the one that answers from it.
 * The samples link two of them: KNOWLEDGE_QUERY declares knowledgeContext, and RAG_GENERATE reads
 * it as results.knowledgeContext. That name is the outputKey 'knowledge' plus 'Context', so a
 * workflow that chooses another outputKey should check the template as well.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * Secondary results repeat the sample outputKey as a prefix: 'ragAnswer' leads to ragAnswerSources
 * and ragAnswerGrounded. They are written out by hand, so renaming the stem means editing each of
 * them. RAG_GENERATE requires query but not context. The sample of KNOWLEDGE_CLEANUP has dryRun
 * set to the string 'true', and any non-empty string, 'false' included, is truthy in JavaScript,
 * so it has to be compared as text. Matched and removed documents are counted apart, since the
 * step can preview as well as remove.
 */
export const knowledgeContracts = {
  KNOWLEDGE_INGEST: {
    type: 'KNOWLEDGE_INGEST',
    title: 'Knowledge Ingest',
    category: 'knowledge',
    description: 'Indexes local documents into private vector knowledge base.',
    inputs: { paths: 'docs', outputKey: 'knowledgeIngest' },
    requiredInputs: ['paths'],
    outputs: [
      { key: 'knowledgeIngest', type: 'object', description: 'Ingestion status object' },
      { key: 'knowledgeIngestIds', type: 'array', description: 'Document IDs indexed' },
      { key: 'knowledgeIngestSuccess', type: 'boolean', description: 'Ingestion success status' },
    ],
  },
  KNOWLEDGE_QUERY: {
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
  RAG_GENERATE: {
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
  KNOWLEDGE_CLEANUP: {
    type: 'KNOWLEDGE_CLEANUP',
    title: 'Knowledge Cleanup',
    category: 'knowledge',
    description: 'Previews or removes stale Knowledge documents.',
    inputs: { olderThanDays: '365', dryRun: 'true', outputKey: 'knowledgeCleanup' },
    requiredInputs: [],
    outputs: [
      { key: 'knowledgeCleanup', type: 'object', description: 'Cleanup summary' },
      { key: 'knowledgeCleanupMatched', type: 'number', description: 'Matched document count' },
      { key: 'knowledgeCleanupRemoved', type: 'number', description: 'Removed document count' },
    ],
  },
} satisfies Partial<Record<StepType, StepContract>>;
