/*
 * Runs the drafts of forms, templates and apps from end to end against a scripted model server.
 * Each test pushes the answers that the model will give, in order, then calls clarify, generate or
 * refine and looks at the result and at what was sent. The script is emptied before each test, but
 * the recorded calls pile up over the whole run, so tests that count calls compare with the number
 * from before. The database is a temporary one, with a single provider that points to the server.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import { blockingIssues } from '#shared/apps/compatibility';

import {
  type ModelServer,
  startModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { auditRepo } from '../../database/repos/audit-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { provideDatabases } from '../../workflows/drafting/surroundings';
import { APP_DRAFTS, FORM_DRAFTS, TEMPLATE_DRAFTS } from './draft-kinds';
import { draftWithAi } from './draft-with-ai';

// Whole requests: gateway, worker process, model server.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

useWorkerPrograms(useTemporaryDatabase(), { ai: './ai/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer()));
afterAll(() => server.stop());
// An answer that one test left unused would otherwise be given to the first request of the next.
beforeEach(() => {
  server.script.length = 0;
  const model = 'llama3.1:8b';
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    model,
    models: [model],
  });
});

const forms = draftWithAi(FORM_DRAFTS);
const templates = draftWithAi(TEMPLATE_DRAFTS);
const apps = draftWithAi(APP_DRAFTS);

const json = (value: unknown) => JSON.stringify(value);
/**
 * A question is sent as a system message followed by the user's, so the last message of the last
 * call is the request text.
 */
const lastRequest = () => server.calls.at(-1)?.chat?.messages.at(-1)?.text ?? '';

it('asks what it must know, and goes on when no model can ask', async () => {
  const questions = [{ label: 'Which size?' }, { label: 'Which color?', required: true }];
  // The second answer holds no JSON at all. Clarifying treats that as no questions, so that the
  // user can go on, whereas a provider that does not exist is still an error.
  server.script.push(json({ questions }), 'I have no questions.');
  expect((await forms.clarify({ prompt: 'Shirts' })).questions).toMatchObject([
    { label: 'Which size?', required: false },
    { label: 'Which color?', required: true },
  ]);
  expect(await forms.clarify({ prompt: 'Shirts' })).toEqual({ questions: [] });
  await expect(forms.clarify({ prompt: 'Shirts', providerId: 'gone' })).rejects.toThrow(
    'could not be found',
  );
  // A blank prompt must be refused before the model is asked, so the number of calls stays the
  // same.
  const calls = server.calls.length;
  await expect(apps.generate({ prompt: ' ' })).rejects.toThrow('Describe the app');
  expect(server.calls).toHaveLength(calls);
});

it('writes a form with what the user answered, and changes it without its secrets', async () => {
  const fields = [{ key: 'size', label: 'Size', type: 'number', max: 60 }];
  // The words before the JSON check that an answer wrapped in prose can still be read.
  server.script.push(`Here:\n${json({ name: 'Shirts', fields })}`);
  // The blank answer must vanish from the known details: in the expected text, the heading of the
  // user request follows directly after the size.
  const answers = { 'Which size?': 'Up to 60', 'Which color?': ' ' };
  const form = await forms.generate({ prompt: 'Shirts', answers });
  expect(lastRequest()).toContain('# Known details:\n- Which size?: Up to 60\n\n# User request');
  expect(form.fields).toMatchObject([{ key: 'size', max: 60 }]);

  // A field with a preset secret, to follow it through a refinement: it must be missing from the
  // request and yet be present in the result.
  const secret = { ...form.fields[0]!, id: 's', key: 'pin', type: 'pin', defaultValue: 'S3cret' };
  const current = { ...form, fields: [...form.fields, secret as never] };
  // The answer gives bare keys for the two known fields, so max 60 and the secret can only come
  // from the current form. The third has only a label, from which the key "color" is made.
  server.script.push(json({ fields: [{ key: 'size' }, { key: 'pin' }, { label: 'Color' }] }));
  const changed = await forms.refine({ prompt: 'Ask for the color', current });
  expect(lastRequest()).not.toContain('S3cret');
  expect(changed).toMatchObject({
    id: form.id,
    fields: [{ max: 60 }, { defaultValue: 'S3cret' }, { key: 'color' }],
  });
  expect(auditRepo.list(1)).toMatchObject([{ action: 'App Form Refined With AI' }]);
  // Drafting hands the form back without storing it, even though the refinement is written to the
  // audit log.
  expect(appFormRepo.list()).toEqual([]);
});

it('writes a template, and keeps what a change leaves out', async () => {
  const template = { format: 'html', content: '<p>{{ input.params.name }}</p>' };
  // The format in capitals must come out as "html", which is why the expected value is the plain
  // template.
  const loud = { ...template, format: 'HTML' };
  // The second answer has an empty template, so the refinement has to keep both format and content
  // from the current one.
  server.script.push(
    json({ name: 'Letter', template: loud }),
    json({ name: 'Note', template: {} }),
  );
  const current = await templates.generate({ prompt: 'A letter' });
  expect(current).toMatchObject({ name: 'Letter', template });
  const changed = await templates.refine({ prompt: 'Call it a note', current });
  expect(changed).toMatchObject({ id: current.id, name: 'Note', template });
  // A new draft has no earlier content to fall back on, so blank content fails here.
  server.script.push(json({ name: 'Letter', template: { format: 'html', content: ' ' } }));
  await expect(templates.generate({ prompt: 'A letter' })).rejects.toThrow('content is required');
});

/**
 * A model's answer with typical slips: a key in snake case, a separate system prompt, and an icon
 * that the app does not keep. The message of the last step is the parameter, through which a test
 * adds wrong bindings.
 */
const bundle = (message: string, more = {}) => ({
  app: { name: 'Summarize', icon: 'star' },
  form: { fields: [{ key: 'long_text', label: 'Text', type: 'textarea' }], ...more },
  workflow: {
    steps: [
      {
        type: 'AI_TRANSFORM',
        inputs: {
          systemPrompt: 'Be brief.',
          prompt: 'Sum up {{ input.params.long_text }}',
          outputKey: 'summary',
        },
      },
      { type: 'NOTIFICATION', inputs: { channels: ['desktop'], message } },
    ],
  },
});

it('writes an app whose steps read its form, and mends what has one right answer', async () => {
  // "sumary" is one letter away from the output key "summary", and "long_text" follows its field,
  // which is renamed to "longText". One call in total shows that both were mended without asking
  // the model again.
  server.script.push(json(bundle('{{ results.sumary }} of {{ long_text }}')));
  const calls = server.calls.length;
  const { app, form, workflow } = await apps.generate({ prompt: 'Sum up a text' });
  expect(server.calls).toHaveLength(calls + 1);
  expect(app).toEqual({
    name: 'Summarize',
    description: '',
    previewMode: 'result',
    previewFormat: 'auto',
  });
  expect(form.fields[0]?.key).toBe('longText');
  expect(workflow.steps).toMatchObject([
    { inputs: { prompt: 'Be brief.\n\nSum up {{ input.params.longText }}' } },
    { inputs: { message: '{{ results.summary }} of {{ longText }}' } },
  ]);
});

it('tells of the databases that an app can use, and finds one by its name', async () => {
  const column = { name: 'days', dataType: 'INTEGER', nullable: true, primaryKey: false };
  provideDatabases({
    list: () => [{ id: 'DB1', name: 'Staff', engine: 'sqlite', readOnly: false } as never],
    introspect: () => Promise.resolve([{ table: 'leave', columns: [column] }]),
  });
  const values = '{"days":"{{ input.params.days }}"}';
  // The connection is given by its name, as a model would write it. The draft must replace "Staff"
  // with the id "DB1", or the step would point to no connection.
  const inputs = { connectionId: 'Staff', table: 'leave', values };
  server.script.push(
    json({ questions: [] }),
    json({
      app: { name: 'Leave' },
      form: { fields: [{ key: 'days', label: 'Days', type: 'number' }] },
      workflow: {
        steps: [
          { type: 'HUMAN_APPROVAL', inputs: { message: 'May {{ input.params.days }} days be?' } },
          { type: 'DATABASE_INSERT', inputs },
        ],
      },
    }),
  );
  await apps.clarify({ prompt: 'Leave' });
  expect(lastRequest()).toContain('- leave (days INTEGER)');
  const app = await apps.generate({ prompt: 'Leave' });
  expect(lastRequest()).toContain('- leave (days INTEGER)');
  expect(app.workflow.steps[1]?.inputs.connectionId).toBe('DB1');
  expect(blockingIssues(app)).toEqual([]);
});

it('has the model mend the rest, and keeps the best app when it cannot', async () => {
  // Two unknown names, of which the second answer mends only "editor". It returns just a workflow,
  // with "longText" already in place because the key was renamed before the repair. The third
  // answer brings both problems back, so the second one must win, with "author" left as its only
  // issue.
  const broken = bundle('{{ input.params.author }} and {{ editor }}');
  const { workflow } = bundle('{{ input.params.author }}');
  const better = json({ workflow }).replaceAll('long_text', 'longText');
  server.script.push(json(broken), better, json(broken));
  const app = await apps.generate({ prompt: 'Sum up a text' });
  expect(lastRequest()).toContain('# PROBLEMS TO FIX\n- Unknown form field "author" — ');
  expect(blockingIssues(app).map(({ title }) => title)).toEqual(['Unknown form field "author"']);

  const left = new AbortController();
  // The first answer needs a repair, and the request for it gets no reply. Waiting for two calls
  // makes sure that the abort lands during the repair; it must then reject instead of handing out
  // the best app so far.
  server.script.push(json(broken), { ending: 'silence' });
  const calls = server.calls.length;
  const draft = apps.generate({ prompt: 'Sum up a text' }, left);
  await vi.waitFor(() => expect(server.calls).toHaveLength(calls + 2));
  left.abort();
  await expect(draft).rejects.toThrow();
});

it('changes the settings of an app, but neither its fields nor its template', async () => {
  const current = {
    id: 'AP1',
    name: 'Offer',
    workflowId: 'WF1',
    formId: 'AF1',
    template: { format: 'html' as const, content: 'x' },
    previewMode: 'none' as const,
  };
  // Each entry tests another rule: the id and the empty template are ignored, the name is trimmed,
  // and an explicit null clears the form. The unknown mode "wide" becomes "default" and does not
  // fall back to the current "none". The workflow is not mentioned, so it stays.
  const answer = { id: 'AP2', name: ' Bill ', formId: null, template: {}, previewMode: 'wide' };
  server.script.push(json(answer));
  expect(await apps.refine({ prompt: 'Call it a bill', current })).toMatchObject({
    ...current,
    name: 'Bill',
    formId: null,
    previewMode: 'default',
    previewFormat: 'auto',
  });
});
