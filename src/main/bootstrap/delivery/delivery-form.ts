/*
 * Describes a form that asks for a repository, a branch and a requirement, as a list of fields and
 * a layout that are built apart. Ids tie the two together: the fields name the sections target and
 * work, and the rules watch field-branch to steer field-new-branch. CREATE_NEW_BRANCH is imported
 * from the workflow module and used for both the option and the conditions, so the value that
 * people pick is the one that the rules compare with.
 */
import type { LogicAction, LogicRule } from '#shared/forms/layout';
import { ENTERPRISE_FORM_SCHEMA_VERSION } from '#shared/forms/limits';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { CREATE_NEW_BRANCH } from './delivery-workflow';

/** Examples of what to write: people add their own, or type any other address. */
const DEFAULT_SDLC_REPOSITORIES = [
  { name: 'Website', url: 'https://git.example.com/team/website.git' },
  { name: 'Orders service', url: 'https://git.example.com/team/orders-service.git' },
];

/**
 * The branch list has one fixed option, for a new branch, and takes the others at run time from
 * the repository in field-repository. A chosen branch is cleared when the repository changes,
 * since the other repository may not have it. The hidden repositoryName takes its default from the
 * same field. The name of a new branch is not required here, because it is needed in one case only
 * and a rule asks for it then; requiring it outright would demand a value from a field that is
 * hidden for existing branches.
 */
export const sdlcDeliveryFormFields = (): AppFormField[] => [
  {
    id: 'field-repository',
    key: 'repositoryUrl',
    label: 'Repository',
    type: 'searchable-select',
    width: 'half',
    required: true,
    section: 'target',
    options: DEFAULT_SDLC_REPOSITORIES.map(({ url }) => url),
    optionLabels: DEFAULT_SDLC_REPOSITORIES.map(({ name, url }) => `${name} — ${url}`),
    helpText: 'The repository this change belongs to. Edit this app to add your own.',
  },
  {
    id: 'field-repository-name',
    key: 'repositoryName',
    label: 'Repository name',
    type: 'hidden',
    width: 'full',
    required: false,
    section: 'target',
    defaultSource: { type: 'field', source: 'field-repository' },
  },
  {
    id: 'field-branch',
    key: 'branch',
    label: 'Branch',
    type: 'searchable-select',
    width: 'half',
    required: true,
    section: 'target',
    options: [CREATE_NEW_BRANCH],
    optionLabels: ['➕ Create a new branch'],
    optionSource: {
      type: 'runtime',
      provider: 'git.remote-branches',
      source: 'field-repository',
      searchable: true,
      clearWhenSourceChanges: true,
    },
    helpText: 'Branches are read from the repository you chose. Pick one, or create a new branch.',
  },
  {
    id: 'field-new-branch',
    key: 'newBranchName',
    label: 'New branch name',
    type: 'text',
    width: 'half',
    required: false,
    section: 'target',
    placeholder: 'feature/short-description',
    helpText: 'Created from the branch the repository clones by default.',
  },
  {
    id: 'field-publish',
    key: 'publishGithubPages',
    label: 'Publish to GitHub Pages when finished',
    type: 'checkbox',
    width: 'full',
    required: false,
    section: 'work',
    helpText:
      'Builds the site and publishes it to the gh-pages branch. The report includes the address.',
  },
  {
    id: 'field-brd',
    key: 'brd',
    label: 'Business requirement',
    type: 'textarea',
    width: 'full',
    required: true,
    section: 'work',
    rows: 12,
    minLength: 20,
    placeholder: 'Describe what should change, and how you will know it is right.',
    helpText:
      'Written for a developer who has not seen this repository before: what to build, and what "done" means.',
  },
];

/**
 * The two rules test the same field for the same value with opposite operators, so a chosen branch
 * meets exactly one of them. CREATE_NEW_BRANCH shows the name field and requires it; a branch such
 * as main hides it and makes it optional. Keep them as a pair: the second states the way back for
 * someone who first picks a new branch and then an existing one. In the records of actions the key
 * becomes the id of the action and the value its type, so the keys must differ within a rule.
 */
export const sdlcDeliveryFormLayout = (): FormLayout => ({
  schemaVersion: ENTERPRISE_FORM_SCHEMA_VERSION,
  mode: 'default',
  orientation: 'horizontal',
  submitLabel: 'Start delivery',
  sections: [
    {
      id: 'target',
      title: 'Where',
      description: 'The repository and the branch this change belongs on.',
    },
    {
      id: 'work',
      title: 'What',
      description: 'The requirement to implement, and what to do with the result.',
    },
  ],
  rules: [
    branchRule(
      'logic-new-branch',
      'Ask for a name only when creating a branch',
      { id: 'branch-is-new', operator: 'equals' },
      { 'show-new-branch': 'show', 'require-new-branch': 'require' },
    ),
    branchRule(
      'logic-existing-branch',
      'Hide the name field when an existing branch is chosen',
      { id: 'branch-is-existing', operator: 'not-equals' },
      { 'hide-new-branch': 'hide', 'optional-new-branch': 'optional' },
    ),
  ],
});

/** What happens to the name of the new branch while the branch is, or is not, to be made. */
const branchRule = (
  id: string,
  name: string,
  condition: { readonly id: string; readonly operator: 'equals' | 'not-equals' },
  actions: Readonly<Record<string, LogicAction['type']>>,
): LogicRule => ({
  id,
  name,
  enabled: true,
  when: {
    operator: 'and',
    conditions: [{ ...condition, fieldId: 'field-branch', value: CREATE_NEW_BRANCH }],
  },
  actions: Object.entries(actions).map(([action, type]) => ({
    id: action,
    type,
    target: 'field',
    targetId: 'field-new-branch',
  })),
});
