import { withoutLogin } from '#shared/git/remote-address';
import { SecretsView } from '#shared/templates/secrets-view';
import { isDiagramObject } from '#shared/templates/values';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

/** What a template reads of a run. */
export type TemplateRun = Pick<StepContext, 'task' | 'workflow' | 'bag' | 'settings'>;

/** Where the names of a template come from. */
export interface TemplateSources {
  readonly input: { readonly params?: JsonRecord };
  readonly results: JsonRecord;
  readonly variables: unknown;
  readonly task: { readonly prompt?: unknown };
  readonly workflow: unknown;
  readonly settings: unknown;
  readonly bag: JsonRecord;
  readonly secrets: Readonly<Record<string, unknown>>;
}

/** What templates read of a run of the engine. */
export function templateRootOf(
  { task, workflow, bag, settings }: TemplateRun,
  secrets: Readonly<Record<string, string>>,
): JsonRecord {
  const { secretsCache: _, ...visibleBag } = bag;
  // A plain record: steps get a guarded view, which cannot be cloned.
  const results = { ...bag.results };
  const { repositoryUrl } = task;
  const shownTask = { ...task, repositoryUrl: repositoryUrl && withoutLogin(repositoryUrl) };
  return templateNames({
    input: bag.input,
    results,
    variables: workflow.variables,
    task: shownTask,
    workflow,
    settings,
    bag: { ...visibleBag, results },
    secrets,
  });
}

/** The names that a template can begin a path with. Later ones win over the run's parameters. */
export function templateNames({ secrets, ...sources }: TemplateSources): JsonRecord {
  const { input, results, bag, task } = sources;
  const time = new Date();
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  // The day by the clock on the wall, which can be another than that in UTC.
  const year = String(time.getFullYear());
  const month = twoDigits(time.getMonth() + 1);
  const day = twoDigits(time.getDate());
  return {
    ...normaliseTemplateParams(input.params ?? {}),
    ...sources,
    loop: {
      item: results.__each_item,
      index: results.__each_index,
      total: results.__each_total,
      key: results.__each_key,
      value: results.__each_value,
    },
    repositoryUrl: bag.repositoryUrl,
    prompt: bag.prompt || task.prompt,
    secrets: new SecretsView(secrets),
    now: time.toISOString(),
    today: `${year}-${month}-${day}`,
    timestamp: String(time.getTime()),
    year,
    month,
    day,
  };
}

/** A single diagram under the name of them all is read as one of several. */
export function normaliseTemplateParams(params: JsonRecord): JsonRecord {
  const { diagrams } = params;
  return isDiagramObject(diagrams) ? { ...params, diagrams: { sequence: diagrams } } : params;
}
