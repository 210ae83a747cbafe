/*
 * Maps each Git step type to the checks on its inputs. Checks that several steps share, such as
 * the one for the remote, are built once and reused, and the rest are written in place. Modes and
 * switches tested in place are lowercased first, so "Configured" and "FALSE" count too, and an
 * empty input mostly passes unless another input makes it necessary. Messages quote the raw input
 * through `plainText`, so the user sees the value as it was entered.
 */
import { plainText } from '#shared/workflow/json-value';
import { gitIdentityIssues, isTemplate, stringInput } from '#shared/workflow/step-inputs';
import {
  fault,
  option,
  required,
  rules,
  type StepRule,
} from '#shared/workflow/step-validators/rules';

/**
 * Whitespace and the characters ; & | < > are refused anywhere in the remote. An empty remote has
 * none of them and passes.
 */
const remote = fault((step) =>
  /[\s;&|<>]/.test(stringInput(step, 'remote'))
    ? `has an invalid remote "${plainText(step.inputs.remote)}".`
    : undefined,
);

const positiveWhole = (key: string): StepRule =>
  fault((step) => {
    // An empty text has to be let through explicitly, because Number('') is 0 and would fail. A
    // template passes unread, as its text is not a number yet. "25" passes; "0", "2.5" and "ten"
    // do not, the last because it becomes NaN.
    const text = stringInput(step, key);
    const value = Number(text);
    return !text || isTemplate(text) || (Number.isInteger(value) && value > 0)
      ? undefined
      : `requires ${key} to be a positive whole number.`;
  });

export const gitStepValidators = {
  REPOSITORY_CLONE: rules(
    'Repository',
    fault((step) => {
      const sourceMode = stringInput(step, 'sourceMode').toLowerCase();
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
  GIT_PUSH: rules(
    'Git push',
    remote,
    fault((step) =>
      stringInput(step, 'stageAll').toLowerCase() === 'false' && !stringInput(step, 'paths')
        ? 'must list paths to stage when "Stage all changes" is false.'
        : undefined,
    ),
    gitIdentityIssues,
  ),
  GIT_PULL: rules('Git pull', remote, gitIdentityIssues, option('rebase', 'true', 'false')),
  GIT_BRANCH: rules(
    'Create Branch',
    required('branch', 'requires a branch name.'),
    option('checkout', 'true', 'false'),
    option('push', 'true', 'false'),
  ),
  GIT_PULL_REQUEST: rules(
    'Create Pull Request',
    required('title', 'requires a title.'),
    option('draft', 'true', 'false'),
  ),
  GITHUB_PAGES_DEPLOY: rules(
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
  GIT_INSPECT: rules(
    'Inspect Repository',
    fault((step) => {
      // An empty operation counts as "status", so a step without one passes. Only "blame" needs a
      // path.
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
};
