/*
 * Describes the step that builds a website and publishes it to a branch for GitHub Pages. One
 * record of starting values serves both drafted steps and the editor, while the contract and the
 * model example spell out their own. The validator combines the shared remote and identity checks
 * with a branch rule and two yes-or-no options, and gathers the faults of all of them in one list.
 */
import { commitIdentityFields, gitAuthFields, yesNoField } from '#shared/steps/editor-fields';
import { remote } from '#shared/steps/git/remote';
import { remoteField } from '#shared/steps/git/remote-field';
import { fault, option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import { gitIdentityIssues, stringInput } from '#shared/workflow/step-inputs';

/**
 * This same object is handed out as defaultInputs and as startInputs, so a change made to it at
 * run time would show in both. The build command 'auto' asks for the way to build to be found out,
 * whereas a blank one means there is nothing to build; the two are not interchangeable. The blank
 * publishDir leaves the folder to be found.
 */
const draftInputs: JsonRecord = {
  remote: 'origin',
  targetBranch: 'gh-pages',
  buildCommand: 'auto',
  publishDir: '',
  clean: 'true',
  noJekyll: 'true',
  commitMessage: 'deploy: publish GitHub Pages for {{ task.id }}',
};

/**
 * The targetBranch rule refuses whitespace and the characters ~ ^ : ? * [ ] and backslash, most of
 * which Git itself forbids in branch names. One match anywhere is enough: 'a\b' is reported,
 * 'site/live' passes, and a blank value passes too. The message quotes the input as it was given.
 */
export const facts: StepFacts = {
  contract: {
    type: 'GITHUB_PAGES_DEPLOY',
    title: 'GitHub Pages Deploy',
    category: 'git',
    description: 'Publishes build output to gh-pages branch.',
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      authorName: AGENT_AUTHOR.name,
      authorEmail: AGENT_AUTHOR.email,
    },
    requiredInputs: [],
    outputs: [{ key: 'githubPages', type: 'object', description: 'Deployment status' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'run build commands and deploy to GitHub Pages',
  draftName: 'Publish GitHub Pages',
  spellings: [
    'GITHUBPAGES',
    'GITHUBPAGESDEPLOY',
    'PUBLISHGITHUBPAGES',
    'DEPLOYGITHUBPAGES',
    'PUBLISHSTATIC',
  ],
  namesItsResult: true,
  resultKeys: byResultKey('githubPages'),
  validate: rules(
    'GitHub Pages',
    remote,
    fault((step) =>
      /[\s~^:?*[\]\\]/.test(stringInput(step, 'targetBranch'))
        ? `has an invalid targetBranch "${plainText(step.inputs.targetBranch)}".`
        : undefined,
    ),
    gitIdentityIssues,
    option('clean', 'true', 'false'),
    option('noJekyll', 'true', 'false'),
  ),
  defaultInputs: draftInputs,
  forModels: {
    does: 'publish static site output to GitHub Pages',
    inputs: {
      remote: 'origin',
      targetBranch: 'gh-pages',
      buildCommand: 'auto',
      publishDir: '',
      customDomain: '',
      clean: 'true',
      noJekyll: 'true',
      commitMessage: 'deploy: publish GitHub Pages for {{ task.id }}',
    },
  },
  editor: {
    group: 'git',
    description: 'Builds a website and puts it online with GitHub Pages.',
    icon: 'rocket',
    alsoFoundAs: 'website, host, publish, online',
    inputs: [
      {
        key: 'buildCommand',
        label: 'Build command',
        kind: 'text',
        placeholder: 'auto',
        help: 'With "auto", Orvane finds out how the site is built. Leave blank when there is nothing to build.',
      },
      {
        key: 'publishDir',
        label: 'Folder with the finished site',
        kind: 'text',
        placeholder: 'dist',
        help: 'Leave blank to let Orvane find it.',
      },
      { key: 'customDomain', label: 'Own domain', kind: 'text', placeholder: 'www.example.com' },
      { key: 'targetBranch', label: 'Branch of the site', kind: 'text', placeholder: 'gh-pages' },
      yesNoField('clean', 'Pages that are no longer in the site', ['true', 'Remove', 'Keep']),
      yesNoField('noJekyll', 'Publish files as they are', [
        'true',
        'Yes',
        'No — let GitHub run Jekyll',
      ]),
      { key: 'commitMessage', label: 'Commit message', kind: 'text' },
      ...commitIdentityFields(),
      remoteField,
      ...gitAuthFields(),
    ],
    startInputs: draftInputs,
    completesInputs: true,
  },
};
