/*
 * Describes the general AI step, in which one prompt goes to an agent and the answer is kept under
 * a key that the user may choose. The exported object joins the contract, the checks, a function
 * that builds the first inputs, and the form with its presets. A step can thus get its prompt in
 * three ways: from a note, from a preset or from the user's own typing. Whichever way it came, the
 * same rules apply: a prompt must be there, and maxPages has to be a value from 1 to 20.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { required, rules, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { plainText } from '#shared/workflow/json-value';

/**
 * defaultInputs is a function because the prompt depends on the note: a note "List the open risks"
 * becomes the prompt itself, while an empty one falls back to the incoming message. The name
 * aiResult occurs in the contract, resultKeys, the defaults, the hints for models and the form
 * field, and these must agree. Presets choose their own outputKey, such as 'summary' or
 * 'translation', so that the result has a telling name. The form shows maxPages only while
 * attachments is 'auto'. Values like 'yes|no' under forModels list the choices and are not inputs
 * to copy as they stand.
 */
export const facts: StepFacts = {
  contract: {
    type: 'AI_TRANSFORM',
    title: 'AI Transform',
    category: 'ai',
    description: 'Custom AI transformation or analysis using configured prompts and context.',
    inputs: { prompt: 'Summarize: {{ input.message }}', outputKey: 'aiResult' },
    requiredInputs: ['prompt'],
    outputs: [
      {
        key: 'aiResult',
        type: 'string',
        description: 'Text or structured response produced by the AI model',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'send workflow data to configured AI providers',
  draftName: 'AI Step',
  spellings: ['AITRANSFORM', 'TRANSFORM', 'AISTEP', 'CUSTOM'],
  resultKeys: byOutputKey('aiResult'),
  validate: rules(
    'AI Transform',
    required('prompt', 'requires a prompt.'),
    whole('maxPages', 1, 20),
  ),
  minimumSeconds: 120,
  agent: 'required',
  // A model that found no fitting step wrote into a note what it should do.
  defaultInputs: ({ note }) => ({
    prompt: plainText(note) || '{{ input.message }}',
    includeContext: 'yes',
    attachments: 'auto',
    outputKey: 'aiResult',
  }),
  forModels: {
    does: 'custom AI processing',
    inputs: {
      prompt: 'Summarize: {{ input.message }}',
      includeContext: 'yes|no',
      attachments: 'auto|none',
      outputKey: 'aiResult',
      outputPath: '',
    },
  },
  editor: {
    group: 'ai',
    description: 'Gives an agent one instruction, and keeps its answer.',
    icon: 'sparkles',
    alsoFoundAs:
      'ask ai, prompt, summarise, summarize, translate, write, rewrite, classify, gpt, llm, chat',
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
          prompt:
            'Describe what the attached files show and what matters in them.\n\n{{ input.attachmentSummary }}',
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
};
