/*
 * Sends clarifying, generating and refining requests to a scripted model server, and checks both
 * the resulting workflow and the text that the model was sent. `server.script` holds the answers
 * in the order in which the calls take them, so a test has to push one for each call it expects,
 * mending rounds included. `server.calls` keeps growing from test to test, which is why the tests
 * look at its end or compare lengths. The script is emptied and the provider set again before each
 * test.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';
import { validateWorkflow } from '#shared/workflow/workflow-schema';

import {
  startModelServer,
  type ModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { appRepo } from '../../database/repos/app-repo';
import { auditRepo } from '../../database/repos/audit-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { clarifyWorkflow, generateWorkflow } from './generate-workflow';
import { refineWorkflow } from './refine-workflow';
import { provideDatabases } from './surroundings';

// Whole requests: gateway, worker process, model server.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

useWorkerPrograms(useTemporaryDatabase(), { ai: './ai/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer()));
afterAll(() => server.stop());
beforeEach(() => {
  server.script.length = 0;
  const model = 'llama3.1:8b';
  const baseUrl = server.baseUrls.OPENAI_COMPATIBLE;
  const apiProtocol = 'OPENAI_COMPATIBLE';
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol,
    baseUrl,
    model,
    models: [model],
  });
});

const json = (value: unknown) => JSON.stringify(value);
const lastRequest = () => server.calls.at(-1)?.chat?.messages.at(-1)?.text ?? '';

/** How many times the model was asked. */
async function callsDuring(run: () => Promise<unknown>): Promise<number> {
  const before = server.calls.length;
  await run();
  return server.calls.length - before;
}

it('lets the user go on when no model can ask questions', async () => {
  // The first answer holds a question; the second refuses the call, which becomes an empty list of
  // questions and not an error.
  server.script.push(json({ questions: [{ label: 'Which branch?' }] }), { status: 401 });
  expect((await clarifyWorkflow({ prompt: 'Deploy' })).questions).toHaveLength(1);
  expect(await clarifyWorkflow({ prompt: 'Deploy' })).toEqual({ questions: [] });
  await expect(clarifyWorkflow({ prompt: 'Deploy', providerId: 'gone' })).rejects.toThrow(
    'could not be found',
  );
  // Leaving is not a failure of the model: the caller gets the very reason of its signal, not an
  // empty list.
  const signal = AbortSignal.abort();
  await expect(clarifyWorkflow({ prompt: 'Deploy' }, { signal })).rejects.toBe(signal.reason);
});

it('makes a valid workflow of malformed answers', async () => {
  // Each step is wrong in its own way: the first has a loose type name, no `url` and an unknown
  // dependency, the second a type that does not exist, and the third another loose type name.
  const steps = [
    { id: 'get', type: 'http', inputs: { method: 'get' }, dependsOn: ['nobody'] },
    { type: 'Teleport', name: 'Beam' },
    { type: 'AI step', inputs: { prompt: 'Sum up {{ results.httpResponse.body }}' } },
  ];
  const healed = steps.map((step, index) => ({
    ...step,
    ...(index === 0 && { inputs: { url: 'https://example.com' } }),
  }));
  // The first answer is wrapped in prose and a code fence, and its draft still breaks a rule. The
  // second is cut off and uses up one of the two mending attempts. The third mends the draft,
  // which makes three calls.
  server.script.push(
    `Here you are:\n\`\`\`json\n${json({ workflow: { name: 'Report', steps } })}\n\`\`\``,
    '{ "steps": [ { "type": ',
    json({ id: 'default-workflow', steps: healed }),
  );
  const workflow = await generateWorkflow({ prompt: 'Report', answers: { from: ' ', to: 'me' } });
  expect(validateWorkflow(workflow)).toEqual({ valid: true, errors: [] });
  expect(workflow.steps.map(({ type }) => type)).toEqual([
    'HTTP_REQUEST',
    'DATA_MAPPING',
    'AI_TRANSFORM',
  ]);
  // The id that the third answer brings is not adopted, and the name comes from the first answer,
  // as the third has none.
  expect(workflow).toMatchObject({ id: expect.stringMatching(/^WF\d+$/), name: 'Report' });
  expect(lastRequest()).toContain('# Validation errors to fix:\n- ');
  expect(server.calls.at(-3)?.chat?.messages.at(-1)?.text).toContain('\n- to: me\n');
  expect(workflowRepo.list()).toEqual([]);
  expect(auditRepo.list(1)).toMatchObject([{ action: 'Workflow Generated' }]);
});

it('tells models of the databases that there are, and takes their names', async () => {
  const connection = { id: 'DB1', name: 'Shop', engine: 'sqlite', readOnly: true } as const;
  const column = { name: 'due', dataType: 'date', nullable: true, primaryKey: false };
  // The second database cannot be read. The model is still told its name, without tables, and the
  // draft goes on.
  provideDatabases({
    list: () => [connection, { ...connection, id: 'DB2', name: 'Gone' }] as never,
    introspect: async (id) =>
      id === 'DB1' ? [{ table: 'invoices', columns: [column] }] : Promise.reject(new Error('Off')),
  });
  const inputs = { connectionId: 'Shop', table: 'invoices' };
  server.script.push(json({ steps: [{ type: 'DATABASE_FETCH', inputs }] }));
  const workflow = await generateWorkflow({ prompt: 'Report' });
  expect(workflow.steps[0]?.inputs.connectionId).toBe('DB1');
  expect(lastRequest()).toContain(
    '"DB1" is "Shop" (sqlite, read-only):\n- invoices (due date)\n"DB2" is "Gone"',
  );
});

it('says why a draft takes longer', async () => {
  const told = vi.spyOn(eventBus, 'publish');
  server.script.push({ status: 500 });
  const left = new AbortController();
  const draft = generateWorkflow({ prompt: 'Wait', operationId: 'one' }, left);
  await vi.waitFor(() =>
    expect(told).toHaveBeenCalledWith(IPC_EVENTS.workflowDraftProgress, {
      operationId: 'one',
      message: 'OpenAI (llama3.1:8b) did not answer. Orvane asks again in 10s.',
    }),
  );
  // Ends the draft during the pause of ten seconds, so that the test need not sit through it.
  left.abort();
  await expect(draft).rejects.toThrow();
});

it('gives up when the model does not get it right', async () => {
  const invalid = json({ steps: [{ type: 'HTTP_REQUEST' }] });
  // A first answer without any steps is not sent back for mending, so there is one call.
  server.script.push(json({ steps: [] }));
  const generate = () => generateWorkflow({ prompt: 'Report' });
  expect(
    await callsDuring(() => expect(generate()).rejects.toThrow('did not return any steps')),
  ).toBe(1);
  // The first answer lacks a `url`, and both mending attempts follow. The empty one throws inside
  // the loop of `healWorkflow`, is caught there and counts as an attempt: 1 + 2 calls.
  server.script.push(invalid, json({ steps: [] }), invalid);
  expect(await callsDuring(() => expect(generate()).rejects.toThrow('failed validation'))).toBe(3);
});

it('mends nothing for a user who has left', async () => {
  server.script.push(json({ steps: [{ type: 'HTTP_REQUEST' }] }), { ending: 'silence' });
  const left = new AbortController();
  const calls = server.calls.length;
  const draft = generateWorkflow({ prompt: 'Report' }, left);
  // Waits until the mending request has reached the server, so that the user leaves in the middle
  // of it.
  await vi.waitFor(() => expect(server.calls).toHaveLength(calls + 2));
  left.abort();
  // `healWorkflow` catches what goes wrong in an attempt, yet the abort must come out as itself
  // and not as a failed validation.
  await expect(draft).rejects.toBe(left.signal.reason);
});

const loopBody = [sampleStep('tell', 'LOG_OUTPUT', { message: 'Hi' })];
/**
 * The loop and the last step both read `results.names`, which the first step writes, so a renamed
 * output key has readers that must follow it. Settings such as the category and the variables are
 * there to survive an answer that leaves them out.
 */
const current: WorkflowDefinition = sampleWorkflow(
  [
    sampleStep('list', 'AI_TRANSFORM', { prompt: 'List', outputKey: 'names' }, { retryCount: 1 }),
    sampleStep('loop', 'LOOP_STEPS', { source: 'results.names' }, { loopBody }),
    sampleStep('sum up', 'AI_TRANSFORM', { prompt: '{{ results.names }}', outputKey: 'summary' }),
  ],
  { category: 'Sales', workflowVersion: '1.2.9', variables: { region: 'north' }, maxRetries: 7 },
);
const refine = (prompt = 'Call them people') => refineWorkflow({ current, prompt });

it('changes what was asked for, and keeps the rest', async () => {
  const [list, loop, last] = current.steps;
  // No order, no loop body, another id, an old reference: as models that are held to a shape answer.
  const steps = [
    {
      id: 'first',
      name: 'List ',
      type: 'AI_TRANSFORM',
      inputs: { ...list?.inputs, outputKey: 'people' },
    },
    { id: 'loop', name: 'loop', type: 'LOOP_STEPS', inputs: { source: 'results.people' } },
    { id: last?.id, name: last?.name, type: last?.type, enabled: false, inputs: last?.inputs },
  ];
  server.script.push(json({ name: 'Another', id: 'other', steps }));
  const formFields = [{ key: 'town', label: 'Town', type: 'text' }] as never;
  appRepo.upsert({ id: 'AP1', name: 'Visit', workflowId: current.id, formFields });
  const refined = await refine();
  expect(validateWorkflow(refined).errors).toEqual([]);
  const { id, name, createdAt, category, variables, maxRetries } = current;
  expect(refined).toMatchObject({ id, name, createdAt, category, variables, maxRetries });
  // The last part counts up as a number, from 9 to 10.
  expect(refined.workflowVersion).toBe('1.2.10');
  // The first step is recognised despite the id that the model gave it, so it keeps its retry. The
  // loop gets its body back, and the prompt of the last step follows the output key from `names`
  // to `people`.
  expect(refined.steps).toMatchObject([
    { retryCount: 1, inputs: { outputKey: 'people' } },
    { loopBody: loop?.loopBody },
    { enabled: false, inputs: { prompt: '{{ results.people }}' } },
  ]);
  expect(lastRequest()).toContain('"sum up" reads results.names');
  const [system] = server.calls.at(-1)?.chat?.messages ?? [];
  expect(system?.text).toContain('- {{ input.params.town }}: Town');
});

it('leaves alone what it did not have to touch', async () => {
  const lane = (id: string, kind: 'when' | 'else') => {
    const steps = [sampleStep(`in ${id}`, 'AI_TRANSFORM', { prompt: id, outputKey: 'verdict' })];
    return { id, label: id, kind, steps };
  };
  const branches = [lane('yes', 'when'), lane('no', 'else')];
  const choice = sampleStep('choice', 'CONDITION', {}, { branches });
  const tell = sampleStep('tell', 'LOG_OUTPUT', { message: '{{ results.verdict }}' });
  const workflow = sampleWorkflow([choice, tell], { executionMode: 'DAG' });
  // The dependency makes `tell` wait for the choice. The answer below leaves it out, and it has to
  // come back.
  workflow.steps[1] = { ...tell, order: 2, dependsOn: ['choice'] };
  // New steps come without an id and a place, and a shape without dependencies has room for none.
  const { dependsOn, ...written } = workflow.steps[1];
  const added = { type: 'DELAY', name: 'Wait', inputs: { seconds: 1 } };
  server.script.push(json({ steps: [added, workflow.steps[0], written] }));
  const { steps } = await refineWorkflow({ current: workflow, prompt: 'Wait first' });
  // The new step comes first, so the choice moves to place 2 and `tell` from 2 to 3. Nothing else
  // in them may differ.
  expect(steps.slice(1)).toEqual([
    { ...workflow.steps[0], order: 2 },
    { ...written, order: 3, dependsOn },
  ]);
});

it('never loses what a step waits for, such as the approval of a person', async () => {
  const [approve, deploy] = [
    sampleStep('2-approve', 'HUMAN_APPROVAL', { title: 'Deploy?' }),
    sampleStep('3.deploy', 'LOG_OUTPUT', { message: 'Live' }),
  ];
  const steps = [
    { ...sampleStep('1', 'LOG_OUTPUT', { message: 'Built' }), order: 1 },
    { ...approve, order: 2, dependsOn: ['1'] },
    { ...deploy, order: 3, dependsOn: ['2-approve'] },
  ];
  const workflow = sampleWorkflow(steps, { executionMode: 'DAG' });
  const improve = async (...answers: readonly object[]) => {
    server.script.push(...answers.map((answer) => json({ steps: answer })));
    const refined = await refineWorkflow({ current: workflow, prompt: 'Improve it' });
    return refined.steps.map(({ id, dependsOn }) => [id, dependsOn]);
  };
  const same = steps.map(({ id, dependsOn }) => [id, dependsOn]);
  // A type that only the completed reading knows, and another id for the approval.
  const loose = steps.map((step) => ({ ...step, type: step.type.toLowerCase() }));
  expect(await improve(loose)).toEqual(same);
  // With its quotes the id is matched as a whole JSON string, which renames it both where it is
  // defined and where `3.deploy` waits for it.
  const renamed = JSON.parse(json(loose).replaceAll('"2-approve"', '"ok"'));
  // Makes sure that the approval has its original name, by which it can be recognised under the
  // new id.
  renamed[1].name = approve?.name;
  expect(await improve(renamed)).toEqual(same);
  // Whoever waited for a step that is gone waits for what it waited for.
  const { dependsOn: _, ...unsaid } = steps[2] ?? {};
  // The approval is gone and `3.deploy` names no dependency, so it takes over the approval's own,
  // which is step `1`.
  expect(await improve([steps[0], { ...unsaid, order: 2 }])).toEqual([
    same[0],
    ['3.deploy', ['1']],
  ]);
  // No step has the id `approval`. The same answer three times uses up the draft and both mending
  // attempts, and the refinement fails rather than letting the deployment go ahead without its
  // dependency.
  const lost = [steps[0], { ...steps[2], dependsOn: ['approval'] }];
  await expect(improve(lost, lost, lost)).rejects.toThrow('depends on unknown');
});

it('keeps typed keys on this machine, and puts them back', async () => {
  const headers = [{ key: 'Authorization', value: 'Bearer abc123def456' }];
  const url = 'https://shop.example/orders?api_key=k1&page=1';
  const step = sampleStep('get', 'HTTP_REQUEST', { method: 'GET', url, headers });
  // The quote inside the token would end a JSON string early if it were put back into text without
  // escaping.
  const push = sampleStep('push', 'GIT_PUSH', { token: 'ghp_"typed' });
  const workflow = sampleWorkflow([step, push]);
  // What the model answers: the marks that it was shown in place of the keys, and one real change,
  // from page 1 to page 2.
  const shown = { ...step.inputs, url: 'https://shop.example/orders?api_key=[typed key 1]&page=2' };
  const marked = { ...shown, headers: [{ key: 'Authorization', value: '[typed key 2]' }] };
  server.script.push(
    json({
      steps: [
        { ...step, inputs: marked },
        { ...push, inputs: { token: '[typed key 3]' } },
      ],
    }),
  );
  const refined = await refineWorkflow({ current: workflow, prompt: 'Read page 2' });
  expect(refined.steps[0]?.inputs).toMatchObject({ url: url.replace('page=1', 'page=2'), headers });
  expect(refined.steps[1]?.inputs.token).toBe('ghp_"typed');
  const request = json(server.calls.at(-1)?.chat?.messages);
  expect(request).not.toMatch(/abc123|ghp_|k1/);
  expect(request).toContain('api_key=[typed key 1]&page=1');
});

it('has a model mend a lane that lost its rule', async () => {
  const lanes = (condition: object) => [
    { kind: 'when', label: 'Any', condition, steps: [sampleStep('tell', 'LOG_OUTPUT')] },
    { kind: 'else', label: 'None', steps: [] },
  ];
  const [list] = current.steps;
  const choice = (condition: object) => ({
    type: 'CONDITION',
    name: 'Any?',
    branches: lanes(condition),
  });
  const rules = [{ variable: 'results.names', operator: 'isNotEmpty', value: '' }];
  // The first condition has no rules. No fixed repair can know which were meant, so the error goes
  // to the model, and its second answer brings them.
  server.script.push(
    json({ steps: [list, choice({ if: 'results.names' })] }),
    json({ steps: [list, choice({ match: 'all', rules })] }),
  );
  const { steps } = await refine('Only if there are any');
  expect(lastRequest()).toContain('- Condition "Any?" has a "when" branch without a rule');
  expect(steps[1]?.branches?.[0]?.condition?.rules).toEqual(rules);
});

it('says why a change could not be made', async () => {
  server.script.push('I would rather not.');
  await expect(refine()).rejects.toThrow(
    "The AI's response could not be read as a workflow update (AI response did not contain valid JSON.)",
  );
  server.script.push(json({ message: 'Which step?' }));
  const unclear = () => expect(refine()).rejects.toThrow('(The AI did not return any steps.)');
  // As with generating, an answer without steps is not sent back for mending.
  expect(await callsDuring(unclear)).toBe(1);
  // The rest comes from a workflow that is in order, so the space in the variable's name is what
  // gets refused.
  server.script.push(json({ ...current, variables: { 'no name': 1 } }));
  await expect(refine()).rejects.toThrow(
    'The AI returned invalid workflow variables: Workflow variable "no name" must be',
  );
  const broken = json({ steps: [{ type: 'HTTP_REQUEST', name: 'Get' }] });
  server.script.push(broken, broken, broken);
  await expect(refine()).rejects.toThrow('Original workflow was preserved.');
  await expect(refine(' ')).rejects.toThrow('Describe what you want to update');
});
