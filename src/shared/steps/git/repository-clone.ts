/*
 * Describes the step that brings repositories into the workspace, and bridges two ways of naming
 * them: a list in 'repositories' and a single 'repositoryUrl'. When inputs are filled in, a single
 * address selects the configured mode, and the correction turns it into a list with one entry. The
 * validator accepts either form.
 */
import { fault, rules } from '#shared/steps/input-rules';
import { and, byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

/** The one repository of older steps. */
const addressOf = ({ repositoryUrl }: JsonRecord) => plainText(repositoryUrl).trim();

/**
 * The second rule asks only whether 'repositories' is present, not whether it holds entries: an
 * empty array is truthy, so configured mode with [] passes, while configured mode with neither
 * input is reported.
 */
export const facts: StepFacts = {
  contract: {
    type: 'REPOSITORY_CLONE',
    title: 'Git Clone Repository',
    category: 'git',
    description: 'Clones or prepares Git repositories in the workspace.',
    inputs: {
      repositories: [
        { url: 'https://git.example.com/team/project.git', branch: 'main', primary: true },
      ],
      outputKey: 'repositories',
    },
    requiredInputs: [],
    outputs: [
      { key: 'repositories', type: 'array', description: 'List of cloned repository descriptors' },
      {
        key: 'primaryRepository',
        type: 'object',
        description: 'Primary cloned repository path and metadata',
      },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'clone repositories',
  draftName: 'Clone Repository',
  spellings: ['CLONEREPOSITORY', 'REPOSITORYCLONE', 'PREPAREREPOSITORY'],
  resultKeys: and(byOutputKey('repositories'), 'primaryRepository'),
  validate: rules(
    'Repository',
    fault((step) => {
      // Lowered before both checks of the mode, so 'Configured' is treated like 'configured'.
      const sourceMode = stringInput(step, 'sourceMode').toLowerCase();
      // A blank mode is let through, since the input is optional; the message quotes the value
      // with its own letter case.
      return !sourceMode || ['trigger', 'configured', 'variable'].includes(sourceMode)
        ? undefined
        : `has unsupported sourceMode "${plainText(step.inputs.sourceMode)}".`;
    }),
    fault((step) =>
      stringInput(step, 'sourceMode').toLowerCase() === 'configured' &&
      !step.inputs.repositories &&
      !stringInput(step, 'repositoryUrl')
        ? 'uses configured sourceMode but has no repositories or repositoryUrl input.'
        : undefined,
    ),
  ),
  minimumSeconds: 300,
  // These defaults depend on what was given: an address of only spaces is trimmed to nothing and
  // yields 'trigger', any other text yields 'configured'.
  defaultInputs: (given) => ({
    sourceMode: addressOf(given) ? 'configured' : 'trigger',
    outputKey: 'repositories',
    cloneIntoWorkspaceRoot: 'false',
  }),
  // For example, repositoryUrl ' u ' with branch 'dev' becomes one entry with url 'u', a blank
  // name, branch 'dev' and primary true.
  correctInputs: (given) => {
    const url = addressOf(given);
    // An existing array wins over the single address, even when it is empty, so a list that was
    // given is not overwritten. The empty object means there is nothing to correct.
    return url && !Array.isArray(given.repositories)
      ? { repositories: [{ url, name: '', branch: plainText(given.branch), primary: true }] }
      : {};
  },
  forModels: {
    does: 'prepare one or more repositories',
    inputs: {
      sourceMode: 'trigger|configured|variable',
      repositories: [
        {
          url: 'https://example.com/owner/project.git',
          name: 'project',
          branch: 'main',
          primary: true,
        },
      ],
      repositoryListPath: 'input.params.repositories',
      outputKey: 'repositories',
      indexAll: false,
      cloneIntoWorkspaceRoot: 'false',
    },
    briefInputs: { repositoryUrl: 'https://example.com/owner/project.git' },
  },
  editor: {
    group: 'git',
    label: 'Prepare Repositories',
    description: 'Brings the code that the next steps work on into the workspace.',
    icon: 'download',
    alsoFoundAs: 'download code, checkout, project, github, gitlab',
    ownForm: 'settings and result key',
    startInputs: {
      sourceMode: 'trigger',
      repositories: [],
      indexAll: false,
      cloneIntoWorkspaceRoot: 'false',
    },
    completesInputs: true,
  },
};
