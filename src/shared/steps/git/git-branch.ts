/*
 * Declares the facts of a step that creates a Git branch or changes to an existing one, and can
 * publish it. The branch name is the one input it insists on; the yes and no choices are stored as
 * the texts 'true' and 'false', which the validation and the shared `yesNoField` both rely on.
 */
import { gitAuthFields, yesNoField } from '#shared/steps/editor-fields';
import { remoteField } from '#shared/steps/git/remote-field';
import { option, required, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The first entry given to `yesNoField` is what counts when nobody has chosen, so a new step works
 * on the branch from then on but does not publish it. There are no `defaultInputs` here to repeat
 * these choices, so code that runs the step has to treat a missing value likewise.
 */
export const facts: StepFacts = {
  contract: {
    type: 'GIT_BRANCH',
    title: 'Git Branch',
    category: 'git',
    description: 'Creates or checks out a Git branch.',
    inputs: { branch: 'feature/new-branch' },
    requiredInputs: ['branch'],
    outputs: [{ key: 'gitBranch', type: 'object', description: 'Branch operation status' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'create or switch Git branches',
  resultKeys: byResultKey('gitBranch'),
  validate: rules(
    'Create Branch',
    required('branch', 'requires a branch name.'),
    option('checkout', 'true', 'false'),
    option('push', 'true', 'false'),
  ),
  forModels: {
    does: 'start a branch in the repository, or change to one',
    inputs: { branch: 'feature/{{ task.id }}', baseBranch: '' },
  },
  editor: {
    group: 'git',
    label: 'Create Branch',
    description: 'Starts a branch for new work, or changes to one that exists.',
    icon: 'git',
    inputs: [
      {
        key: 'branch',
        label: 'Branch',
        kind: 'text',
        required: true,
        placeholder: 'feature/{{ task.id }}',
      },
      {
        key: 'baseBranch',
        label: 'Start from',
        kind: 'text',
        placeholder: 'main',
        help: 'Leave blank to start from the current branch.',
      },
      yesNoField('checkout', 'Work on it from now on', ['true', 'Yes', 'No — only create it']),
      yesNoField('push', 'Publish it at once', ['false', 'Yes', 'No']),
      remoteField,
      ...gitAuthFields(),
    ],
  },
};
