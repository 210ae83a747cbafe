/*
 * Feeds small workflows and forms to `generatedAppCompatibilityIssues` and compares the titles of
 * the issues it returns, in order. The helpers build a form from its keys and a workflow step from
 * one message.
 */
import { expect, it } from 'vitest';

import { generatedAppCompatibilityIssues } from '#shared/apps/compatibility';
import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { field } from '#shared/forms/form.fixture';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

/**
 * Only `fields` is filled in; the cast hides from the compiler that the rest of a form is absent.
 */
const form = (...keys: string[]) =>
  ({ fields: keys.map((key) => field(key)) }) as unknown as GeneratedAppBundle['form'];
const log = (message: string) => sampleStep('log', 'LOG_OUTPUT', { message });
/**
 * Unless a test passes other keys, the form has the single field 'name'. `workflow` is unknown so
 * that malformed ones can be passed too.
 */
const titles = (workflow: unknown, keys = ['name']) =>
  generatedAppCompatibilityIssues({ form: form(...keys), workflow: workflow as never }).map(
    ({ title }) => title,
  );

// An empty title means that no issue is expected.
it.each([
  ['{{ input.params.name }} {{ name }} {{ input.email }} {{ now }} {{ input.params.appId }}', ''],
  ['{{ uppercase input.params.nam }}', 'Unknown form field "nam"'],
  ['{{ uuid }} {{ default "n/a" }} {{ (lookup) }} {{ 42 }} {{{ name }}}', ''],
  ['{{ variables.x }}', 'Unknown template variable "variables"'],
  ['{{ results.x }}', 'Unknown workflow result "x"'],
  ['{{#each name}}{{ price }}{{ ../vat }}{{else}}{{ this }}{{/each}}', ''],
  ['{{#each name}}{{/each}}{{ price }}', 'Unknown template variable "price"'],
  ['{{! Paid? }}{{#if name}}A{{else if email}}B{{ else }}C{{/if}}', ''],
  ['{{#if name}}{{#unless email}}A{{else}}B{{/unless}}{{/if}}', '"unless" with an "else"'],
  ['{{ price }} and again {{ price }}', 'Unknown template variable "price"'],
])('finds what %s cannot read', (message, title) => {
  // The whole list is compared, so the row that uses `price` twice also shows that it is reported
  // once.
  expect(titles(sampleWorkflow([log(message)]))).toEqual(title ? [title] : []);
});

it('tells what keeps a workflow from running, whatever is in its place', () => {
  expect(titles(sampleWorkflow([log('Hi')]), [])).toEqual(['No form fields']);
  expect(titles({})).toEqual(['Workflow schema mismatch', 'No workflow steps']);
  expect(titles({ steps: [{ type: 'Teleport', inputs: { to: ['{{ place }}'] } }] })).toEqual([
    'Workflow schema mismatch',
    'Unknown template variable "place"',
  ]);
  expect(generatedAppCompatibilityIssues(null)).toEqual([]);
});
