/*
 * Runs the template step against a temporary database and a fresh workspace folder for each test.
 * The `render` helper builds a context, executes the handler and hands back the results, so the
 * tests compare plain values or the error text. They cover saved, inline and app templates, output
 * files, CSV quoting and the refusals.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { appRepo } from '../../database/repos/app-repo';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { handler } from './template-render';

useTemporaryDatabase();

let workspaceDir: string;

beforeEach(() => {
  workspaceDir = mkdtempSync(join(tmpdir(), 'orvane-'));
  // One saved template that can be used and one that is disabled, for the tests of both outcomes.
  for (const [id, enabled] of [
    ['letter', true],
    ['old', false],
  ] as const) {
    const template = { format: 'html', content: '<p>{{ results.name }}</p>' } as const;
    appTemplateRepo.upsert({ id, name: id, enabled, template });
  }
});

afterEach(() => rmSync(workspaceDir, { recursive: true }));

/**
 * The first sample context only lends its task, which is copied with the input of the test. The
 * input is set in two places because the handler looks up the app in `task.input`, while templates
 * read `input.params`.
 */
async function render(inputs: JsonRecord, input: JsonRecord = {}) {
  const sample = sampleContext();
  const task = { ...sample.task, input };
  const context = sampleContext({ name: 'Ada' }, {}, { workspaceDir, task });
  context.bag.input.params = input;
  await handler.execute(sampleStep('step', 'TEMPLATE_RENDER', inputs), context);
  return context.bag.results;
}

it('renders each tab into its own result, and into a file where it names one', async () => {
  const results = await render({
    templates: [
      { template: 'Hello {{ results.name }}', outputPath: 'out/{{ results.name }}.md' },
      { templateId: 'letter', template: 'not this' },
    ],
  });
  // The second tab names a saved template, which wins over its inline text. Its result takes the
  // default key with a 2 added.
  expect(results).toMatchObject({
    renderedTemplate: 'Hello Ada',
    renderedTemplate2: '<p>Ada</p>',
  });
  // The placeholder in the output path is rendered too, which gives `Ada.md`.
  expect(readFileSync(join(workspaceDir, 'out/Ada.md'), 'utf8')).toBe('Hello Ada');
});

it('keeps a value with a comma in its cell', async () => {
  const template = 'Name,Price\n{{ results.name }},{{ input.params.price }}';
  const inputs = { templates: [{ template, format: 'csv' }] };
  // Without the quotes, `12,450.00` would be read as two cells, and the row would have three under
  // a header of two.
  expect(await render(inputs, { price: '12,450.00' })).toMatchObject({
    renderedTemplate: 'Name,Price\nAda,"12,450.00"',
  });
});

it('renders the saved template of an app, and none that comes with the input', async () => {
  const template = { format: 'text', content: 'For {{ results.name }}' } as const;
  appRepo.upsert({ id: 'AP1', name: 'App', workflowId: 'sample', template });
  // Stands for a template sent along with the input. Its content asks for a secret, so rendering
  // it would let the sender read one.
  const outside = { template: { content: '{{ secrets.KEY }}' } };
  // The blank template leaves the choice to the app `AP1`, whose content is looked up by its id.
  expect(await render({ template: ' ' }, { ...outside, appId: 'AP1' })).toMatchObject({
    renderedTemplate: 'For Ada',
  });
  // Without an `appId` there is nothing to fall back on. A step without a `templates` list may be
  // blank, so the result is an empty text and not an error.
  expect(await render({ template: ' ' }, outside)).toMatchObject({ renderedTemplate: '' });
});

// Each text is a part of the expected message, since `toThrow` looks for a substring. The keys
// `Report` and `report` differ only in case and still clash. The write failures keep the reason
// after the colon, as the two `.git` paths show.
it.each<[failure: string, inputs: JsonRecord]>([
  ['requires at least one template.', { templates: [] }],
  ['keys must be unique.', { templates: [{ outputKey: 'Report' }, { outputKey: 'report' }] }],
  ['Template 1 has no saved template or inline content.', { templates: [{}] }],
  ['Template not found (tab 1): gone.', { templateId: 'gone' }],
  ['Template is disabled (tab 1): old.', { templateId: 'old' }],
  ['Template 1 has unsupported format "odt".', { template: 'x', format: 'odt' }],
  ['Failed to write template 1 to "../x.md": ', { template: 'x', outputPath: '../x.md' }],
  ...['.git/config', 'project/.git/config'].map((outputPath): [string, JsonRecord] => [
    `Failed to write template 1 to "${outputPath}": Only git itself may write there.`,
    { template: 'x', outputPath },
  ]),
])('says %j', async (failure, inputs) => {
  await expect(render(inputs)).rejects.toThrow(failure);
});
