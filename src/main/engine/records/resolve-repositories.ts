import { asOperand } from '#node/git/repository';
import { withoutLogin } from '#shared/git/remote-address';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';
import { templateReference } from '#shared/workflow/step-inputs';

import { lookupTemplateValue } from '../../step-kit/templates/render-template';
import { StepInputs } from '../../step-kit/step-inputs';
import {
  inferRepoName,
  normaliseRepositoryCandidates,
  safeRepoName,
  uniqueNames,
  validateGitUrl,
} from './repository-sources';

/** A repository that a clone step fetches. */
export interface ResolvedRepository {
  /** With user name and password, if it was given with them. */
  readonly url: string;
  /** The name of its folder. */
  readonly name: string;
  /** Empty for the default branch. */
  readonly branch: string;
  readonly primary: boolean;
}

export function resolveRepositories(
  inputs: JsonRecord,
  context: StepContext,
): ResolvedRepository[] {
  const reader = new StepInputs(inputs, context);
  const resolved = normaliseRepositoryCandidates(sources(inputs, reader, context))
    .map((candidate, index) => ({ ...candidate, position: index + 1 }))
    .filter(({ url }) => url)
    .map(({ url, name, branch = reader.text('branch'), primary, position }) => {
      validateGitUrl(url);
      return {
        url: withLoginOfTask(url, context.task),
        name: safeRepoName(name || inferRepoName(url) || `repository-${position}`),
        branch: asOperand(branch),
        primary: primary || position === 1,
      };
    });
  const names = uniqueNames(resolved.map(({ name }) => name));
  return resolved.map((repository, index) => ({
    ...repository,
    name: names[index] ?? repository.name,
  }));
}

/** What is configured may hold templates. Everything else is data of the run. */
function sources(inputs: JsonRecord, reader: StepInputs, context: StepContext): unknown {
  const address = plainText(inputs.repositoryUrl);
  const mode = plainText(inputs.sourceMode ?? (address ? 'configured' : 'trigger'));
  if (mode === 'configured') return reader.withRenderedTexts(inputs.repositories || address);
  if (mode === 'variable') {
    const path =
      reader.written('repositoryListPath') ||
      reader.written('variableName') ||
      'input.params.repositories';
    return lookupTemplateValue(templateReference(path) ?? path, context);
  }
  return context.bag.repositoryUrl || context.task.repositoryUrl;
}

/** The data of a run has the task's address without the login that it came with. */
const withLoginOfTask = (url: string, { repositoryUrl }: StepContext['task']): string =>
  repositoryUrl && withoutLogin(repositoryUrl) === url ? repositoryUrl : url;
