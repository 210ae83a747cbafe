/*
 * Checks built-in apps by running single steps of their workflows instead of whole runs. The
 * render helper executes the first template step on a sample context, filled with the form values
 * and earlier results that a test supplies, and returns the text. The Petstore tests also evaluate
 * which fields the form asks for and send HTTP requests to a local server. Wherever a step is run,
 * its workflow has passed workflowSchema first, so a definition that the schema rejects fails here
 * too.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { expect, it, onTestFinished } from 'vitest';

import { computeRuntimeState } from '#shared/forms/evaluation/runtime-state';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { apiConnectors } from '../../integrations/runtime/api-connectors';
import { provideConnectorSources } from '../../integrations/tools/connector-tool-service';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { getStepHandler } from '../../steps/handlers';
import type { BuiltInApp } from '../built-in-app';
import { convertStudioApp, convertStudioItems } from './convert-studio';
import { formatExpressApp } from './format-express';
import { lldGeneratorApp } from './lld-generator/lld-generator';
import { petstoreWorkbenchApp } from './petstore-workbench/petstore-workbench';

// Stands at the top level because the tests write records: render stores a template, and a
// Petstore test stores an API integration.
useTemporaryDatabase();

/** Renders the document of an app, with these values of its form and results of earlier steps. */
async function render({ workflow, template }: BuiltInApp, params: object, results: object) {
  // Convert Studio, for one, brings no template record: its text stands in the inputs of the step.
  if (template) appTemplateRepo.upsert(template);
  const context = sampleContext();
  // Merged over the sample values, so a test names just the keys that matter to it.
  Object.assign(context.bag.input.params, params);
  Object.assign(context.bag.results, results);
  const step = workflowSchema.parse(workflow).steps.find(({ type }) => type === 'TEMPLATE_RENDER');
  if (!step) throw new Error('The workflow renders nothing.');
  // The step is copied with another outputPath, so the app's own, such as converted.txt, is not
  // used. The result is read from the context instead.
  const withoutFile = { ...step, inputs: { ...step.inputs, outputPath: '' } };
  await (await getStepHandler(step.type)).execute(withoutFile, context);
  // The step names the key of its result itself, as Convert Studio does with "converted". A
  // missing result would become the text "undefined" and fail the comparison.
  return String(context.bag.results[String(step.inputs['outputKey'])]);
}

it('asks for what a Petstore operation needs, and for nothing else', () => {
  const { fields, layout } = petstoreWorkbenchApp();
  // The choice of the operation is left out, so the list holds what is needed beyond it. toEqual
  // compares the order of the ids too.
  const asked = (action: string) =>
    [...computeRuntimeState(fields, layout, { action }).fields]
      .filter(([id, field]) => field.visible && field.required && id !== 'petstore-action')
      .map(([id]) => id);
  expect(asked('getInventory')).toEqual([]);
  expect(asked('updateUser')).toEqual(['petstore-username', 'petstore-user-body']);
});

it('calls operations that take lists, as the Petstore describes them', async () => {
  const asked: (string | undefined)[] = [];
  // Any request gets an empty JSON list. What counts is the recorded URL, with its query.
  const server = createServer(({ url }, response) => {
    asked.push(url);
    response.end('[]');
  });
  // Runs when the test fails as well, so the port does not stay open.
  onTestFinished(() => void server.close());
  // Port 0 lets the system pick a free one. It can be read from server.address() only once the
  // server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  provideConnectorSources([apiConnectors]);
  apiIntegrationService.upsert({
    name: 'Swagger Petstore',
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    authType: 'none',
    endpoints: ['status', 'tags'].map((key) => ({
      id: key === 'tags' ? 'findPetsByTags' : 'findPetsByStatus',
      name: '',
      method: 'GET',
      path: `/${key}`,
      params: [{ key, value: '', valueType: 'array', required: true }],
    })),
  });
  const { fields, workflow } = petstoreWorkbenchApp();
  const context = sampleContext();
  for (const { key, defaultValue } of fields) context.bag.input.params[key] = defaultValue;
  // The steps are taken out of their branches and run directly, so both list operations are called
  // in one test without choosing either as the action.
  const lanes = workflowSchema.parse(workflow).steps.flatMap(({ branches }) => branches ?? []);
  for (const { steps } of lanes) {
    for (const step of steps) {
      if (!/findPetsBy/.test(step.id)) continue;
      await (await getStepHandler(step.type)).execute(step, context);
    }
  }
  expect(asked).toEqual(['/status?status=available', '/tags?tags=tested']);
});

it('reports what was asked and what came back, JSON or not', async () => {
  const report = await render(
    petstoreWorkbenchApp(),
    { action: 'getPetById', petId: 7, connectorReference: 'Swagger Petstore' },
    { petstoreResponse: { status: 502, ok: false, body: '<h1>Bad gateway</h1>' } },
  );
  // The petId 7 has to show up in the path, and a failed answer with status 502 is reported like
  // any other.
  expect(report).toContain(
    '- **Operation:** `getPetById` (`GET /pet/7`)\n- **HTTP status:** `502`',
  );
  // A body that is no JSON document is still written as JSON: a string in quotes.
  expect(report).toContain('```json\n"<h1>Bad gateway</h1>"\n```');
});

it('lays a design out in tables, without the diagrams that were left out', async () => {
  // The line break and the bar in this logic would each break a row of a Markdown table. They are
  // expected as <br> and &#124; below.
  const api = { apiName: 'Pay', method: 'POST', path: '/pay', logic: 'Check.\nStore | refuse.' };
  const document = await render(
    lldGeneratorApp(),
    {
      document: { title: 'Payments' },
      cr: { number: 'CR-1', title: 'Pay' },
      bussinessFunc: [{ name: 'Pay', system: 'Core' }],
      checklist: { newChannel: true },
      diagrams: {
        sequence: { engine: 'mermaid', source: 'sequenceDiagram' },
        state: { engine: 'mermaid', source: 'stateDiagram-v2', included: false },
        erd: { engine: 'mermaid', source: 'erDiagram' },
      },
      service: [{ name: 'payments', apis: [api, { ...api, apiName: 'Refund' }] }],
      testCases: [
        { id: 'T1', description: 'a' },
        { id: 'T2', description: 'b' },
      ],
    },
    { draftDescription: 'Lets people pay.' },
  );
  expect(document).toContain('Lets people pay.');
  // The function gives a name and a system only, so the other three of the five cells stay empty.
  expect(document).toContain('| --- | --- | --- | --- | --- |\n| Pay | Core |  |  |  |\n');
  expect(document).toContain('| New channel | Yes |\n| New microservice | No |');
  expect(document).toContain(
    '| | Pay | Refund |\n| --- | --- | --- |\n| **Method** | POST | POST |',
  );
  expect(document).toContain(
    '| **Logic** | Check.<br>Store &#124; refuse. | Check.<br>Store &#124; refuse. |',
  );
  expect(document).toContain('| T1 | a |\n| T2 | b |');
  // The entity diagram says nothing about being included and is shown. The state diagram is left
  // out because it says false.
  expect(document).toContain('### Entities');
  expect(document).not.toContain('### States');
});

it('lays out and converts a document as the form says, whatever stands in it', async () => {
  // The source looks like a template expression itself. It has to come out as written, not
  // replaced by the indent 4.
  const source = '["{{ input.params.indent }}"]';
  const form = { source, indent: '4', format: 'auto' };
  expect(await render(formatExpressApp(), form, {})).toBe('[\n    "{{ input.params.indent }}"\n]');
  // The form hands over the whole catalog item, since the template reads conversion.id.
  const conversion = convertStudioItems().find(({ id }) => id === 'json-to-xml');
  expect(await render(convertStudioApp(), { ...form, conversion, rootName: 'orders' }, {})).toBe(
    '<?xml version="1.0" encoding="UTF-8"?>\n<orders>\n    <item>{{ input.params.indent }}</item>\n</orders>',
  );
});

it('offers no conversion that does not exist', () => {
  expect(() => convertStudioItems([{ id: 'yaml-to-json', title: 'YAML to JSON' }])).toThrow(
    'Convert Studio offers conversions with no implementation: yaml-to-json.',
  );
});
