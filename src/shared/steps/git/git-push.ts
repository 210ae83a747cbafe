/*
 * Describes the step that commits the changes of a run and pushes them. Its inputs appear as
 * contract examples, draft defaults, a model example and editor fields, each written out
 * separately. The choice of what to stage links two inputs: the validator and the editor both
 * treat 'paths' as needed when 'stageAll' is 'false', and the two must stay in agreement.
 */
import { commitIdentityFields, gitAuthFields, yesNoField } from '#shared/steps/editor-fields';
import { remote } from '#shared/steps/git/remote';
import { remoteField } from '#shared/steps/git/remote-field';
import { fault, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import { gitIdentityIssues, stringInput } from '#shared/workflow/step-inputs';

/**
 * The need for paths depends on another input, so a rule checks it and requiredInputs stays empty.
 * The comparison lowers the letter case: stageAll 'False' without paths is reported, while a
 * missing stageAll passes. The remote rule refuses whitespace anywhere inside the name, so a
 * template written with inner spaces, such as '{{ x }}', is refused as well. The draft defaults
 * name no branch, although the contract and the model example show 'main'.
 */
export const facts: StepFacts = {
  contract: {
    type: 'GIT_PUSH',
    title: 'Git Push',
    category: 'git',
    description: 'Commits and pushes changes to remote repository.',
    inputs: {
      remote: 'origin',
      branch: 'main',
      commitMessage: 'chore: update',
      stageAll: 'true',
      authorName: AGENT_AUTHOR.name,
      authorEmail: AGENT_AUTHOR.email,
    },
    requiredInputs: [],
    outputs: [{ key: 'gitPush', type: 'object', description: 'Git push result summary' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'push Git changes',
  draftName: 'Commit and Push',
  spellings: ['GITPUSH', 'COMMITANDPUSH', 'PUSHREPOSITORY'],
  namesItsResult: true,
  resultKeys: byResultKey('gitPush'),
  validate: rules(
    'Git push',
    remote,
    fault((step) =>
      stringInput(step, 'stageAll').toLowerCase() === 'false' && !stringInput(step, 'paths')
        ? 'must list paths to stage when "Stage all changes" is false.'
        : undefined,
    ),
    gitIdentityIssues,
  ),
  defaultInputs: {
    remote: 'origin',
    stageAll: 'true',
    commitMessage: 'chore: apply Orvane task {{ task.id }}',
  },
  forModels: {
    does: 'commit and push repository changes',
    inputs: {
      remote: 'origin',
      branch: 'main',
      commitMessage: 'chore: apply Orvane task {{ task.id }}',
      stageAll: 'true',
    },
  },
  editor: {
    group: 'git',
    description: 'Saves the changes of the run as a commit, and publishes it.',
    icon: 'git-commit',
    alsoFoundAs: 'save code, commit, upload, publish',
    inputs: [
      {
        key: 'commitMessage',
        label: 'Commit message',
        kind: 'text',
        placeholder: 'Update the price list',
      },
      {
        key: 'branch',
        label: 'Branch',
        kind: 'text',
        placeholder: 'main',
        help: 'Leave blank for the current branch.',
      },
      yesNoField('stageAll', 'What to commit', ['true', 'All changes', 'Only some files']),
      {
        key: 'paths',
        label: 'Files and folders',
        kind: 'textarea',
        required: true,
        placeholder: 'docs\nREADME.md',
        help: 'One a line.',
        showWhen: { key: 'stageAll', equals: ['false'] },
      },
      ...commitIdentityFields(),
      remoteField,
      ...gitAuthFields(),
    ],
  },
};
