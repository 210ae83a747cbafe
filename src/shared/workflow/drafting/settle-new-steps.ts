/*
 * Fills in two things that a model tends to miss in new steps: which result of a classification a
 * condition compares, and the format of an e-mail. Both parts read all steps, nested ones
 * included, change them in place and yield a sentence for each change. What the previous workflow
 * already held is left alone, so that a choice made earlier is not overturned.
 */
import {
  normalizeRenderTemplateItems,
  renderTemplateOutputKeys,
} from '#shared/steps/document/template-render-config';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { templateReferences } from '#shared/workflow/result-references';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

type Steps = readonly WorkflowStep[];

/** What models leave open or mistake in steps that they add, where the other steps tell the answer. */
export function* settleNewSteps(steps: Steps, previous: Steps): Generator<string> {
  yield* compareCategories(steps, previous);
  yield* chooseMailFormats(steps, previous);
}

const NEEDS_TEXT: ReadonlySet<string> = new Set([
  'equals',
  'notEquals',
  'contains',
  'notContains',
  'startsWith',
  'endsWith',
]);

/** A classification says more than a word: compared with one, it is always different. */
function* compareCategories(steps: Steps, previous: Steps): Generator<string> {
  // Relies on the order of the result keys of a classification, first the whole object and then
  // its word: `results.mail` leads to `results.mailCategory`.
  const words = new Map(
    allSteps(steps)
      .filter(({ type }) => type === 'DOCUMENT_CLASSIFY')
      .map(stepResultKeys)
      .map(([whole, word]) => [`results.${whole}`, `results.${word}`]),
  );
  // A rule is known if an equal one stands anywhere in the previous workflow, in whichever step.
  const known = new Set(rulesOf(previous).map(({ rule }) => JSON.stringify(rule)));
  for (const { step, rule } of rulesOf(steps)) {
    const word = words.get(rule.variable);
    // Operators that need no text, such as isEmpty, make sense for the whole object too.
    if (!word || !NEEDS_TEXT.has(rule.operator) || known.has(JSON.stringify(rule))) continue;
    yield `Compared ${word} instead of ${rule.variable} in step "${step.name}"`;
    rule.variable = word;
  }
}

/**
 * Hands out the rules themselves, not copies, because compareCategories writes to them.
 */
const rulesOf = (steps: Steps) =>
  allSteps(steps).flatMap((step) =>
    (step.branches ?? []).flatMap(({ condition }) =>
      (condition?.rules ?? []).map((rule) => ({ step, rule })),
    ),
  );

/**
 * The `\b` keeps longer names out: `<p>` and `<p class="x">` count, `<pre>` and `<17>` do not.
 */
const HTML_TAG =
  /<(?:!doctype|\/?(?:html|body|div|p|br|table|tr|td|h[1-6]|ul|ol|li|a|b|strong|span)\b)/i;

/** Text that is taken for HTML loses its lines, and HTML that is not shows its tags. */
function* chooseMailFormats(steps: Steps, previous: Steps): Generator<string> {
  // Steps are known by id here, so an e-mail from the previous workflow keeps its missing format.
  const known = new Set(allSteps(previous).map(({ id }) => id));
  const all = allSteps(steps);
  const rendered = new Map(
    all
      .filter(({ type }) => type === 'TEMPLATE_RENDER')
      .flatMap(({ inputs }) => {
        const items = normalizeRenderTemplateItems(inputs);
        // Keys and items belong together by position.
        return renderTemplateOutputKeys(inputs).map((key, index) => [key, items[index]?.format]);
      }),
  );
  for (const { type, id, name, inputs } of all) {
    if (type !== 'EMAIL_SEND' || inputs.bodyFormat || known.has(id)) continue;
    const body = plainText(inputs.body);
    const template = templateReferences(body).find((key) => rendered.has(key));
    // Tags in the body itself decide first. Only then does the first rendered template that the
    // body refers to give its format, and whatever is neither html nor text ends as markdown.
    const written = HTML_TAG.test(body) ? 'html' : template && rendered.get(template);
    const format = written === 'html' || written === 'text' ? written : 'markdown';
    inputs.bodyFormat = format;
    yield `Chose the format "${format}" for the e-mail of step "${name}"`;
  }
}
