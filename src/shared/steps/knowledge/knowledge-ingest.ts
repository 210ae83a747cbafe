/*
 * Describes the step that takes workspace files into the knowledge base, from its contract and
 * input checks to its defaults and its form in the editor. The value for outputKey is the base of
 * its result names, and the suffixes given to byOutputKey have to agree with the outputs that the
 * contract lists: 'knowledgeIngest' with 'Ids' is knowledgeIngestIds. Validation covers the paths
 * and the two limits before a run; the remaining inputs pass through it unchecked.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { required, rules, whole } from '#shared/steps/input-rules';
import { tagsField } from '#shared/steps/knowledge/knowledge-fields';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The path rule accepts either paths or filePaths, so a step that uses the second name is not
 * refused for lacking the first. The limits take whole numbers, 1 to 1000 for maxFiles and 1 to 20
 * for maxDepth, and the defaults of 30 and 4 lie well inside them. The source list is written out
 * here instead of reusing documentSourceField, because that one also offers 'any', which can
 * narrow a search but cannot say what kind a new document is.
 */
export const facts: StepFacts = {
  contract: {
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
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'read workspace files and store knowledge',
  draftName: 'Ingest Knowledge',
  spellings: ['KNOWLEDGEINGEST', 'INGESTKNOWLEDGE', 'INGESTDOCUMENT', 'DOCUMENTINGEST'],
  namesItsResult: true,
  resultKeys: byOutputKey('knowledgeIngest', 'Ids', 'Success'),
  validate: rules(
    'Knowledge ingest',
    required(['paths', 'filePaths'], 'requires at least one file or folder path.'),
    whole('maxFiles', 1, 1000),
    whole('maxDepth', 1, 20),
  ),
  defaultInputs: {
    paths: '{{ input.files }}',
    title: '{{ fileName }}',
    tags: 'rag',
    source: 'file',
    maxFiles: '30',
    maxDepth: '4',
    outputKey: 'knowledgeIngest',
  },
  forModels: {
    does: 'parse local files and folders into private knowledge chunks',
    inputs: {
      paths: 'docs/handbook.pdf\ndocs/policies',
      title: '{{ fileName }}',
      tags: '',
      source: 'file|manual|lesson|url',
      maxFiles: '30',
      maxDepth: '4',
      outputKey: 'knowledgeIngest',
    },
    briefInputs: { paths: 'docs', outputKey: 'knowledgeIngest' },
  },
  editor: {
    group: 'ai',
    description: 'Adds files of the workspace to your knowledge.',
    icon: 'file-plus',
    alsoFoundAs: 'learn, upload, add documents, import',
    inputs: [
      {
        key: 'paths',
        label: 'Files and folders',
        kind: 'textarea',
        required: true,
        placeholder: 'docs/handbook.pdf\ndocs/policies',
        help: 'One a line, as seen from the folder of the run.',
      },
      {
        key: 'title',
        label: 'Title',
        kind: 'text',
        help: 'Leave blank to use the name of each file.',
      },
      tagsField,
      {
        key: 'source',
        label: 'Kind of document',
        kind: 'select',
        options: ['file', 'manual', 'lesson', 'url'],
        optionLabels: ['File', 'Written by hand', 'Lesson of an agent', 'Web page'],
      },
      {
        key: 'maxFiles',
        label: 'Most new files',
        kind: 'text',
        placeholder: '30',
        help: 'The next run takes in those that are left.',
      },
      { key: 'maxDepth', label: 'Most folders deep', kind: 'text', placeholder: '4' },
      resultKeyField('knowledgeIngest'),
    ],
  },
};
