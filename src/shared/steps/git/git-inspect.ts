import { fault, rules, type StepRule } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { plainText } from '#shared/workflow/json-value';
import { isTemplate, stringInput } from '#shared/workflow/step-inputs';

const positiveWhole = (key: string): StepRule =>
  fault((step) => {
    const text = stringInput(step, key);
    const value = Number(text);
    return !text || isTemplate(text) || (Number.isInteger(value) && value > 0)
      ? undefined
      : `requires ${key} to be a positive whole number.`;
  });

export const gitInspectStep: StepFacts = {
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
      const operation = stringInput(step, 'operation').toLowerCase() || 'status';
      if (!['status', 'log', 'diff', 'blame'].includes(operation)) {
        return `has unsupported operation "${plainText(step.inputs.operation)}".`;
      }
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
};
