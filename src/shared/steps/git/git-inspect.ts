/*
 * Declares the facts of a step that reads a repository's status, log, differences or line authors
 * without changing it. The input `operation` decides what else matters: the validation asks for a
 * path when it is 'blame', and the editor shows or hides the revision, comparison and limits to
 * suit it. The two limits share one rule, `positiveWhole`, which does not look at the operation.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, rules, type StepRule } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { plainText } from '#shared/workflow/json-value';
import { isTemplate, stringInput } from '#shared/workflow/step-inputs';

/**
 * Builds a rule for an optional limit, with the input's key also named in the message.
 */
const positiveWhole = (key: string): StepRule =>
  fault((step) => {
    const text = stringInput(step, key);
    const value = Number(text);
    // Blank text passes, as does a template, whose value is not known until the run. Otherwise
    // '50' passes, while '0', '-1', '2.5' and 'many' fail; the last becomes NaN, which is no
    // integer. The check for blank text has to come first, because `Number('')` is 0 and would be
    // refused.
    return !text || isTemplate(text) || (Number.isInteger(value) && value > 0)
      ? undefined
      : `requires ${key} to be a positive whole number.`;
  });

export const facts: StepFacts = {
  contract: {
    type: 'GIT_INSPECT',
    title: 'Git Inspect',
    category: 'git',
    description: 'Inspects Git repository status, log, diff, or blame.',
    inputs: { operation: 'status', outputKey: 'repositoryInspection' },
    requiredInputs: ['operation'],
    outputs: [
      { key: 'repositoryInspection', type: 'object', description: 'Git inspection results' },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  draftName: 'Inspect Repository',
  spellings: ['GITINSPECT', 'INSPECTREPOSITORY', 'GITSTATUS'],
  namesItsResult: true,
  resultKeys: byOutputKey('repositoryInspection'),
  validate: rules(
    'Inspect Repository',
    fault((step) => {
      // A blank operation counts as 'status', the same as the default input, and case is ignored,
      // so "LOG" is read as 'log'.
      const operation = stringInput(step, 'operation').toLowerCase() || 'status';
      // The message quotes the input as it was entered, not the lower-case form, so users
      // recognise their own text. A new operation has to be added here, to the editor's options
      // and labels, and to the text for models.
      if (!['status', 'log', 'diff', 'blame'].includes(operation)) {
        return `has unsupported operation "${plainText(step.inputs.operation)}".`;
      }
      // Line authors are read from one file, so 'blame' needs a path. The other operations accept
      // a blank one, which stands for the whole repository.
      return operation === 'blame' && !stringInput(step, 'path')
        ? 'requires a repository-relative path for blame.'
        : undefined;
    }),
    positiveWhole('maxEntries'),
    positiveWhole('maxCharacters'),
  ),
  defaultInputs: {
    operation: 'status',
    maxEntries: '50',
    maxCharacters: '20000',
    outputKey: 'repositoryInspection',
  },
  forModels: {
    does: 'read repository state without changing it',
    inputs: {
      operation: 'status|log|diff|blame',
      revision: 'HEAD',
      compareTo: '',
      path: '',
      maxEntries: '50',
      maxCharacters: '20000',
      outputKey: 'repositoryInspection',
    },
  },
  editor: {
    group: 'git',
    description: 'Reads what has changed in a repository, without touching it.',
    icon: 'search',
    inputs: [
      {
        key: 'operation',
        label: 'What to read',
        kind: 'select',
        options: ['status', 'log', 'diff', 'blame'],
        optionLabels: [
          'Files with open changes',
          'Latest commits',
          'Differences line by line',
          'Who wrote each line of a file',
        ],
      },
      {
        key: 'path',
        label: 'File or folder',
        kind: 'text',
        placeholder: 'src/app.ts',
        help: 'Leave blank for the whole repository. To see who wrote each line, name a file.',
      },
      {
        key: 'revision',
        label: 'Commit or branch',
        kind: 'text',
        placeholder: 'HEAD',
        showWhen: { key: 'operation', equals: ['log', 'diff', 'blame'] },
      },
      {
        key: 'compareTo',
        label: 'Compare with',
        kind: 'text',
        placeholder: 'main',
        help: 'Counts only together with a commit or branch above.',
        showWhen: { key: 'operation', equals: ['diff'] },
      },
      {
        key: 'maxEntries',
        label: 'Most entries',
        kind: 'text',
        placeholder: '50',
        showWhen: { key: 'operation', equals: ['log', 'blame'] },
      },
      {
        key: 'maxCharacters',
        label: 'Most characters',
        kind: 'text',
        placeholder: '20000',
        showWhen: { key: 'operation', equals: ['diff'] },
      },
      resultKeyField('repositoryInspection'),
    ],
  },
};
