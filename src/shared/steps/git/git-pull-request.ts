/*
 * Holds the facts of the step that opens a pull request, as one constant object whose rules and
 * shared fields are built when the module loads. The same inputs are described for several
 * readers: the contract, the validator, the example for models and the editor form. Nothing but
 * the spelling of the keys ties these parts together, so a renamed input must change in each of
 * them.
 */
import { gitAuthFields, yesNoField } from '#shared/steps/editor-fields';
import { remoteField } from '#shared/steps/git/remote-field';
import { option, required, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * Both rules run on each validation, title first: a blank title with draft 'maybe' gives two
 * issues under the label 'Create Pull Request'. An absent draft passes, and letter case does not
 * matter, so 'TRUE' is accepted.
 */
export const facts: StepFacts = {
  contract: {
    type: 'GIT_PULL_REQUEST',
    title: 'Git Pull Request',
    category: 'git',
    description: 'Creates a Pull Request on GitHub / GitLab.',
    inputs: { title: 'Feature update' },
    requiredInputs: ['title'],
    outputs: [{ key: 'pullRequest', type: 'object', description: 'Created PR URL and metadata' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'create pull requests',
  resultKeys: byResultKey('pullRequest'),
  validate: rules(
    'Create Pull Request',
    required('title', 'requires a title.'),
    option('draft', 'true', 'false'),
  ),
  forModels: {
    does: 'open a pull request for a branch that was pushed',
    inputs: {
      title: 'Update the price list',
      body: '',
      sourceBranch: '',
      targetBranch: 'main',
      token: '{{ secrets.GITHUB_TOKEN }}',
    },
  },
  editor: {
    group: 'git',
    label: 'Create Pull Request',
    description: 'Asks others to review the changes of a branch and take them over.',
    icon: 'external',
    alsoFoundAs: 'merge request, review, github, gitlab',
    inputs: [
      {
        key: 'title',
        label: 'Title',
        kind: 'text',
        required: true,
        placeholder: 'Update the price list',
      },
      { key: 'body', label: 'Description', kind: 'textarea' },
      {
        key: 'sourceBranch',
        label: 'Branch with the changes',
        kind: 'text',
        help: 'Leave blank for the current branch.',
      },
      { key: 'targetBranch', label: 'Branch that takes them', kind: 'text', placeholder: 'main' },
      yesNoField('draft', 'Ready for review', [
        'false',
        'No — open it as a draft (GitHub only)',
        'Yes',
      ]),
      remoteField,
      ...gitAuthFields(),
    ],
  },
};
