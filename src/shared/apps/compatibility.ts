import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { TEMPLATE_HELPERS } from '#shared/templates/helper-names';
import { findSections, findTopLevelElse } from '#shared/templates/sections';
import { workflowFieldsSchema, type WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { resultReferences } from '#shared/workflow/result-rules';
import { describeObstacles, workflowObstacles } from '#shared/workflow/run-obstacles';
import { allSteps } from '#shared/workflow/step-tree';
import { readWorkflow } from '#shared/workflow/workflow-schema';

/** Something in a new app that will not work when it runs. An error keeps it from being stored. */
export interface CompatibilityIssue {
  readonly severity: 'error' | 'warning';
  readonly title: string;
  readonly detail: string;
}

/** What templates read beside the fields of the form. */
const KNOWN_ROOTS: ReadonlySet<string> = new Set([
  'input',
  'task',
  'workflow',
  'settings',
  'secrets',
  'bag',
  'now',
  'today',
  'timestamp',
  'year',
  'month',
  'day',
]);

/** What a run of an app has in its input beside the values of the form. */
const FORM_RUNTIME_KEYS: ReadonlySet<string> = new Set([
  'appId',
  'appName',
  'values',
  'template',
  'email',
  'channel',
  'source',
]);

const NOT_VALID =
  'The generated workflow is not valid yet. Regenerate or adjust the workflow before saving.';

/** Finds where the workflow of a new app and its form do not fit together. Each thing once. */
export function generatedAppCompatibilityIssues(
  bundle: Pick<GeneratedAppBundle, 'form' | 'workflow'> | null | undefined,
): CompatibilityIssue[] {
  if (!bundle) return [];
  const { form, workflow } = bundle;
  const issues: CompatibilityIssue[] = [];
  const error = (title: string, detail: string) =>
    issues.push({ severity: 'error', title, detail });

  if (form.fields.length === 0) {
    const detail =
      'The app can still run, but users will not be asked for input before the workflow starts.';
    issues.push({ severity: 'warning', title: 'No form fields', detail });
  }
  const definition = workflowFieldsSchema.safeParse(workflow).data;
  const brokenResults = new Set(definition ? resultReferences(definition) : []);
  const faults = (readWorkflow(workflow).errors ?? [])
    .map(({ message }) => message)
    .filter((message) => !brokenResults.has(message));
  if (faults.length > 0) error('Workflow schema mismatch', [NOT_VALID, ...faults].join(' '));

  const steps = definition ? allSteps(definition.steps) : stepsOf(workflow);
  if (steps.length === 0) {
    const detail = 'The app needs at least one workflow step before it can be saved and run.';
    error('No workflow steps', detail);
  }
  for (const message of brokenResults) {
    const [, key = ''] = /results\.([\w.-]+)/.exec(message) ?? [];
    error(`Unknown workflow result "${key}"`, message);
  }
  const isKnown = knownNames(form, definition);
  for (const { id, name, inputs } of steps) {
    for (const { path, text } of textsIn(inputs, 'inputs')) {
      if (hasUnlessWithElse(text)) {
        const detail = `"${name || id}" input "${path}" would show both parts. Use {{#if}} instead.`;
        error('"unless" with an "else"', detail);
      }
      for (const { expression, inLoop } of templateExpressions(text)) {
        const problem = referenceProblem(firstReference(expression), isKnown, inLoop);
        if (problem) error(problem, `"${name || id}" input "${path}" uses {{ ${expression} }}.`);
      }
    }
  }
  if (definition) issues.push(...missingAbilities(definition));
  return issues.filter(
    ({ title, detail }, index) =>
      issues.findIndex((other) => other.title === title && other.detail === detail) === index,
  );
}

/** The issues that keep an app from being stored. */
export const blockingIssues = (bundle: GeneratedAppBundle): CompatibilityIssue[] =>
  generatedAppCompatibilityIssues(bundle).filter(({ severity }) => severity === 'error');

/** An agent or a secret can be added later, but some steps can never run here. */
const missingAbilities = (workflow: WorkflowDefinition): CompatibilityIssue[] =>
  workflowObstacles(workflow, { hasAgent: true, hasSecret: () => true }).map((obstacle) => ({
    severity: 'error',
    title: 'Step cannot run',
    detail: describeObstacles([obstacle]),
  }));

/** The steps of a workflow that is not one yet. */
function stepsOf({ steps }: { readonly steps?: unknown }) {
  return (Array.isArray(steps) ? steps.filter(isRecord) : []).map(({ id, name, inputs }) => ({
    id: String(id),
    name: typeof name === 'string' ? name : '',
    inputs,
  }));
}

type IsKnown = (place: 'field' | 'root', name: string) => boolean;

function knownNames(form: GeneratedAppBundle['form'], workflow?: WorkflowDefinition): IsKnown {
  const keys = new Set(form.fields.map(({ key }) => key.trim()));
  const hasVariables = Object.keys(workflow?.variables ?? {}).length > 0;
  return (place, name) =>
    keys.has(name) ||
    FORM_RUNTIME_KEYS.has(name) ||
    (place === 'root' && (KNOWN_ROOTS.has(name) || (name === 'variables' && hasVariables)));
}

function* textsIn(value: unknown, path: string): Generator<{ path: string; text: string }> {
  if (typeof value === 'string') yield { path, text: value };
  if (Array.isArray(value)) {
    for (const [index, item] of value.entries()) yield* textsIn(item, `${path}[${index}]`);
  } else if (isRecord(value)) {
    for (const [name, item] of Object.entries(value)) yield* textsIn(item, `${path}.${name}`);
  }
}

/** Only "if" and "each" have a second part. */
const hasUnlessWithElse = (text: string): boolean =>
  findSections(text).some(
    ({ kind, body = '' }) =>
      (kind === 'unless' && findTopLevelElse(body)) || hasUnlessWithElse(body),
  );

/** The expressions of a text, without comments and the tags of its blocks. */
function* templateExpressions(text: string): Generator<{ expression: string; inLoop: boolean }> {
  let loops = 0;
  for (const [, content = ''] of text.matchAll(/\{\{([^{}]+)\}\}/g)) {
    const expression = content.trim();
    if (/^#each\s/.test(expression)) loops++;
    if (expression === '/each') loops = Math.max(0, loops - 1);
    if (!expression || /^(?:[#/!]|else(?:if)?(?:\s|$))/.test(expression)) continue;
    yield { expression, inLoop: loops > 0 };
  }
}

/** The path that an expression reads first, if it reads any. */
function firstReference(expression: string): string | undefined {
  const [first = '', second] = expression.match(/"[^"]*"|'[^']*'|\S+/g) ?? [];
  const reference = TEMPLATE_HELPERS.has(first) ? second : first;
  return reference && !/^["'(\d]/.test(reference) ? reference.replace(/^\.(?=.)/, '') : undefined;
}

function referenceProblem(
  reference: string | undefined,
  isKnown: IsKnown,
  inLoop: boolean,
): string | undefined {
  // Results are checked with the rest of the workflow.
  if (!reference || /^(?:\.|this$|this\.|\.\.?\/|results\.)/.test(reference)) return undefined;
  const [root = '', place, key] = reference.split(/[.[]/);
  if (root === 'input' && place === 'params' && key) {
    return isKnown('field', key) ? undefined : `Unknown form field "${key}"`;
  }
  return isKnown('root', root) || inLoop ? undefined : `Unknown template variable "${root}"`;
}
