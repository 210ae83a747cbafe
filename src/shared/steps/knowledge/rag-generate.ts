/*
 * Describes the step that answers a question from knowledge, whether searched for by the step or
 * handed over as text. The retrieval mode decides which inputs matter: the form shows or hides
 * fields by it, and validateRagAnswerStep requires ids, a context or a valid topK by it. When no
 * mode is chosen, that validator works one out from the context input. The form conditions and the
 * validator therefore have to change together when a mode is added or renamed.
 */
import { resultKeyField, yesNoField } from '#shared/steps/editor-fields';
import { rules } from '#shared/steps/input-rules';
import {
  documentSourceField,
  tagsField,
  topKField,
} from '#shared/steps/knowledge/knowledge-fields';
import { validateRagAnswerStep } from '#shared/steps/knowledge/rag-step-config';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * Shared by the fields that shape a search: passage count, tags and kind of document. The mode
 * 'provided' is left out because its text is already there, and the validator skips topK in that
 * mode for the same reason.
 */
const isSearched = { key: 'retrievalMode', equals: ['library', 'selected'] };

/**
 * The defaults set a context but no retrievalMode, so resolveRetrievalMode reads them as
 * 'provided'. The presets name their mode outright, which wins over any context. The preset for
 * certain documents starts with an empty knowledgeIds list and is reported by validation until at
 * least one document is picked.
 */
export const facts: StepFacts = {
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
  capability: 'send knowledge context to configured AI providers',
  draftName: 'RAG Answer',
  spellings: ['RAG', 'RAGANSWER', 'RAGGENERATE', 'AUGMENTEDGENERATION'],
  namesItsResult: true,
  resultKeys: byOutputKey('ragAnswer', 'Sources', 'Grounded', 'ChunkIds', 'Scopes', 'Count'),
  validate: rules('RAG Answer', (step, label) => {
    // The question may arrive under either name, and query wins when both hold a text. The shared
    // validator looks at query alone, so without this step an input of question 'What is due?'
    // would be reported as having no question.
    const query = stringInput(step, 'query') || stringInput(step, 'question');
    // The resolved query is spread last so that it replaces a blank query in the inputs. The copy
    // leaves the step itself unchanged.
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
  editor: {
    group: 'ai',
    description: 'Answers a question from your knowledge, and says where the answer stands.',
    icon: 'book-open',
    alsoFoundAs: 'answer, question, documents, knowledge, look up',
    presets: [
      {
        id: 'answer-from-library',
        label: 'Answer from all knowledge',
        description: 'Searches everything that has been indexed.',
        descriptionTemplate: 'Answers the message from the knowledge base.',
        inputs: { query: '{{ input.message }}', retrievalMode: 'library', topK: '5' },
      },
      {
        id: 'answer-from-documents',
        label: 'Answer from certain documents',
        description: 'Searches only the documents that you choose.',
        descriptionTemplate: 'Answers the message from chosen documents.',
        inputs: {
          query: '{{ input.message }}',
          retrievalMode: 'selected',
          knowledgeIds: [],
          topK: '5',
        },
      },
    ],
    inputs: [
      {
        key: 'query',
        label: 'Question',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.message }}',
      },
      {
        key: 'retrievalMode',
        label: 'Where the answer comes from',
        kind: 'select',
        options: ['library', 'selected', 'provided'],
        optionLabels: ['All knowledge', 'Certain documents', 'A text of an earlier step'],
      },
      {
        key: 'knowledgeIds',
        label: 'Documents',
        kind: 'knowledge',
        required: true,
        showWhen: { key: 'retrievalMode', equals: ['selected'] },
      },
      {
        key: 'context',
        label: 'Text',
        kind: 'textarea',
        required: true,
        placeholder: '{{ results.knowledgeContext }}',
        showWhen: { key: 'retrievalMode', equals: ['provided'] },
      },
      { ...topKField, showWhen: isSearched },
      { ...tagsField, showWhen: isSearched },
      { ...documentSourceField, showWhen: isSearched },
      yesNoField('allowOutsideContext', 'What the knowledge does not say', [
        'false',
        'The agent may add what it knows',
        'Is left out',
      ]),
      resultKeyField('ragAnswer'),
    ],
  },
};
