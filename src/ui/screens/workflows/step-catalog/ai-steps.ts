/*
 * Describes, as plain data, the steps in which agents answer or decide and those that work with
 * stored knowledge. An entry joins a step type to its texts and icon, and may add fields to fill
 * in and presets that set some of these fields in advance. Nothing is run here. The parts are tied
 * together by strings: a preset names inputs by key, and showWhen names another field of the same
 * step and the values for which the field is shown. Field parts that several knowledge steps need
 * are constants, which stand before the list because it reads them as soon as the module loads.
 */
import { resultKeyField, yesNoField } from './shared-fields';
import type { StepDescription } from './step-entry';
import { swarmTeams } from './swarm-teams';

/**
 * Options and optionLabels belong together by position: for includeContext, 'no' reads "Only the
 * instruction" and 'yes' reads "Also the run so far". A new option needs its label at the same
 * place. Values are also repeated elsewhere: 'auto' of attachments stands in the preset for
 * reading files and in the condition of maxPages, so that preset also brings up the page limit.
 * Renaming the value in one place would break the others. In the router, fallbackRoute is required
 * but tied to onFailure being 'fallback', and what it names should be one of the routes, such as
 * support in the placeholders.
 */
export const aiSteps: readonly StepDescription[] = [
  {
    type: 'AI_TRANSFORM',
    description: 'Gives an agent one instruction, and keeps its answer.',
    icon: 'sparkles',
    presets: [
      {
        id: 'summarise',
        label: 'Summarise',
        description: 'The main points of a text, in a few sentences.',
        descriptionTemplate: 'Summarises the message.',
        inputs: {
          prompt:
            'Summarise the following in at most five sentences. Keep names, dates and numbers.\n\n{{ input.message }}',
          outputKey: 'summary',
        },
      },
      {
        id: 'draft-reply',
        label: 'Draft a reply',
        description: 'A friendly answer to a message, ready to be checked and sent.',
        descriptionTemplate: 'Drafts a reply to the message.',
        inputs: {
          prompt:
            'Write a friendly, short reply to this message. Promise nothing that it does not say.\n\n{{ input.message }}',
          outputKey: 'replyBody',
        },
      },
      {
        id: 'translate',
        label: 'Translate',
        description: 'The same text in another language.',
        descriptionTemplate: 'Translates the message into English.',
        inputs: {
          prompt:
            'Translate the following into English. Keep its tone and its layout.\n\n{{ input.message }}',
          outputKey: 'translation',
        },
      },
      {
        id: 'action-items',
        label: 'Find action items',
        description: 'Who has to do what, and by when.',
        descriptionTemplate: 'Lists what has to be done.',
        inputs: {
          prompt:
            'List what has to be done according to the following: one line for each action, with who does it and by when if the text says so.\n\n{{ input.message }}',
          outputKey: 'actionItems',
        },
      },
      {
        id: 'read-attachments',
        label: 'Read pictures and files',
        description: 'Answers from what the attached files show.',
        descriptionTemplate: 'Describes the attached files.',
        inputs: {
          prompt: 'Describe what the attached files show and what matters in them.',
          attachments: 'auto',
          outputKey: 'attachmentNotes',
        },
      },
    ],
    inputs: [
      {
        key: 'prompt',
        label: 'Instruction',
        kind: 'textarea',
        required: true,
        placeholder: 'Summarise this message: {{ input.message }}',
      },
      {
        key: 'attachments',
        label: 'Attached files',
        kind: 'select',
        options: ['none', 'auto'],
        optionLabels: ['Leave them out', 'Show them to the agent'],
      },
      {
        key: 'maxPages',
        label: 'Most pages',
        kind: 'text',
        placeholder: '4',
        help: 'How many pages and pictures the agent sees, from 1 to 20.',
        showWhen: { key: 'attachments', equals: ['auto'] },
      },
      {
        key: 'includeContext',
        label: 'What the agent knows',
        kind: 'select',
        options: ['no', 'yes'],
        optionLabels: ['Only the instruction', 'Also the run so far'],
      },
      resultKeyField('aiResult'),
      {
        key: 'outputPath',
        label: 'Also save as a file',
        kind: 'text',
        placeholder: 'reports/summary.md',
        help: "To put the file into a repository, begin with the repository's name.",
        section: 'More',
      },
      {
        key: 'stripCodeFences',
        label: 'Code block around the answer',
        kind: 'select',
        options: ['no', 'yes'],
        optionLabels: ['Keep', 'Remove'],
        section: 'More',
      },
      {
        key: 'rateLimitMode',
        label: 'When the agent is over its limit',
        kind: 'select',
        options: ['pause', 'fail'],
        optionLabels: ['Wait and go on', 'Fail the step'],
        section: 'More',
      },
    ],
  },
  {
    type: 'SWARM_ORCHESTRATION',
    description: 'Several agents look at one task, each from its own side, and agree on an answer.',
    icon: 'users',
    presets: swarmTeams,
  },
  {
    type: 'AGENT_ROUTER',
    description: 'Has an agent decide which way a request goes, for later steps to follow.',
    icon: 'shuffle',
    inputs: [
      {
        key: 'routes',
        label: 'Routes',
        kind: 'textarea',
        required: true,
        placeholder: 'support: something does not work\nbilling: questions about an invoice',
        help: 'One a line: a short name, a colon, and when to choose it.',
      },
      {
        key: 'source',
        label: 'What to decide about',
        kind: 'textarea',
        placeholder: '{{ input.message }}',
      },
      {
        key: 'onFailure',
        label: 'When no route can be found',
        kind: 'select',
        options: ['fail', 'fallback'],
        optionLabels: ['Fail the step', 'Take a certain route'],
      },
      {
        key: 'fallbackRoute',
        label: 'That route',
        kind: 'identifier',
        required: true,
        placeholder: 'support',
        showWhen: { key: 'onFailure', equals: ['fallback'] },
      },
      resultKeyField('route'),
    ],
  },
];

/**
 * The query and ingest steps take this as it is. The answering step copies it to add a condition,
 * and the cleanup step to change the label; the spread makes a new object, so neither change
 * reaches the others. With "as const", kind stays the literal 'text' and is not widened to string.
 */
const tags = {
  key: 'tags',
  label: 'Tags',
  kind: 'text',
  placeholder: 'handbook, policies',
} as const;

/**
 * For steps that pick from documents already stored, which is why 'any' is among the options. The
 * ingest step has a field of its own under the same key, without 'any', since a document that is
 * added has one certain kind. A further kind therefore has to be added in both places, each time
 * with its label at the same position.
 */
const documentSource = {
  key: 'source',
  label: 'Kind of document',
  kind: 'select',
  options: ['any', 'file', 'manual', 'lesson', 'url'],
  optionLabels: ['All', 'Files', 'Written by hand', 'Lessons of agents', 'Web pages'],
} as const;

/**
 * The number is typed as text, and the presets of the answering step likewise give '5' as a
 * string. The query step has no presets, so there the 5 appears merely as a placeholder.
 */
const topK = {
  key: 'topK',
  label: 'Most passages',
  kind: 'text',
  placeholder: '5',
  help: 'How many passages of the knowledge are used at most.',
} as const;

/**
 * True for the two modes that look through stored documents. With 'provided' the answer comes from
 * a text in the context field, so a limit on passages or a filter by tags and kind would have
 * nothing to act on. Three fields share this condition; a new mode that searches has to be added
 * here to show them.
 */
const isSearched = { key: 'retrievalMode', equals: ['library', 'selected'] };

/**
 * In the answering step retrievalMode steers the form: 'selected' brings up the documents,
 * 'provided' the text, and the search filters belong to 'library' and 'selected'. The preset for
 * certain documents starts with an empty list, while the field is required, so the user still has
 * to choose. In the lists given to yesNoField, the second text describes yes and the third no. For
 * dryRun, yes only shows what would go and no removes it for good, so swapping the two texts would
 * mislead the user into deleting documents.
 */
export const knowledgeSteps: readonly StepDescription[] = [
  {
    type: 'RAG_GENERATE',
    description: 'Answers a question from your knowledge, and says where the answer stands.',
    icon: 'book-open',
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
      { ...topK, showWhen: isSearched },
      { ...tags, showWhen: isSearched },
      { ...documentSource, showWhen: isSearched },
      yesNoField('allowOutsideContext', 'What the knowledge does not say', [
        'false',
        'The agent may add what it knows',
        'Is left out',
      ]),
      resultKeyField('ragAnswer'),
    ],
  },
  {
    type: 'KNOWLEDGE_QUERY',
    description: 'Finds the passages of your knowledge that fit a question.',
    icon: 'search',
    inputs: [
      {
        key: 'query',
        label: 'Search for',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.message }}',
      },
      topK,
      tags,
      documentSource,
      resultKeyField('knowledge'),
    ],
  },
  {
    type: 'KNOWLEDGE_INGEST',
    description: 'Adds files of the workspace to your knowledge.',
    icon: 'file-plus',
    inputs: [
      {
        key: 'paths',
        label: 'Files and folders',
        kind: 'textarea',
        required: true,
        placeholder: 'docs/handbook.pdf\ndocs/policies',
        help: 'One a line.',
      },
      {
        key: 'title',
        label: 'Title',
        kind: 'text',
        help: 'Leave blank to use the name of each file.',
      },
      tags,
      {
        key: 'source',
        label: 'Kind of document',
        kind: 'select',
        options: ['file', 'manual', 'lesson', 'url'],
        optionLabels: ['File', 'Written by hand', 'Lesson of an agent', 'Web page'],
      },
      { key: 'maxFiles', label: 'Most files', kind: 'text', placeholder: '30' },
      { key: 'maxDepth', label: 'Most folders deep', kind: 'text', placeholder: '4' },
      resultKeyField('knowledgeIngest'),
    ],
  },
  {
    type: 'KNOWLEDGE_CLEANUP',
    description: 'Shows which documents are out of date, and removes them if you say so.',
    icon: 'trash',
    inputs: [
      yesNoField('dryRun', 'What to do', ['true', 'Only show what would go', 'Remove for good']),
      { key: 'knowledgeIds', label: 'These documents', kind: 'knowledge' },
      { ...tags, label: 'Documents with these tags' },
      documentSource,
      {
        key: 'olderThanDays',
        label: 'Older than (days)',
        kind: 'text',
        placeholder: '365',
      },
      resultKeyField('knowledgeCleanup'),
    ],
  },
];
