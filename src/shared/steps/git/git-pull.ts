/*
 * Describes the step that brings remote commits into the workspace, as one constant object for
 * validation, step contracts and the editor. The remote rule, the remote field and the identity
 * check are shared with other Git steps, so a change to one of those reaches them too. Only the
 * rebase option and the branch field are written for this step.
 */
import { commitIdentityFields, gitAuthFields, yesNoField } from '#shared/steps/editor-fields';
import { remote } from '#shared/steps/git/remote';
import { remoteField } from '#shared/steps/git/remote-field';
import { option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import { gitIdentityIssues } from '#shared/workflow/step-inputs';

/**
 * No input is required: a blank branch stands for the current one, and an empty remote passes
 * because the rule only looks for forbidden characters. Faults come in the order of the rules:
 * remote, identity, then rebase.
 */
export const facts: StepFacts = {
  contract: {
    type: 'GIT_PULL',
    title: 'Git Pull',
    category: 'git',
    description: 'Pulls latest commits from remote.',
    inputs: { remote: 'origin', authorName: AGENT_AUTHOR.name, authorEmail: AGENT_AUTHOR.email },
    requiredInputs: [],
    outputs: [{ key: 'gitPull', type: 'object', description: 'Git pull output and summary' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'pull Git changes',
  resultKeys: byResultKey('gitPull'),
  validate: rules('Git pull', remote, gitIdentityIssues, option('rebase', 'true', 'false')),
  editor: {
    group: 'git',
    label: 'Pull Changes',
    description: 'Gets the latest changes of others into the workspace.',
    icon: 'arrow-down',
    alsoFoundAs: 'update, download, sync',
    inputs: [
      {
        key: 'branch',
        label: 'Branch',
        kind: 'text',
        placeholder: 'main',
        help: 'Leave blank for the current branch.',
      },
      yesNoField('rebase', 'Own commits', [
        'false',
        'Put them after the new ones (rebase)',
        'Merge them with the new ones',
      ]),
      ...commitIdentityFields(),
      remoteField,
      ...gitAuthFields(),
    ],
  },
};
