/*
 * Tests the assistant from the question to the stored reply, with a scripted model server in place
 * of a provider. A test pushes the server's answers in the order in which they will be asked for,
 * sends a question, and then looks at the prompts the server received, the stored messages and the
 * text shown on the way. With an empty script the server repeats the question as "You said: …".
 * Connectors are fakes that note each call in `called`, so a test can tell a refused tool from one
 * that ran.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';

import { IPC_EVENTS } from '#shared/channels';
import { contracts } from '#shared/channels/assistant';
import { writeSchemasWith } from '#shared/commands/schema-language';
import type { ToolPermission } from '#shared/connectors/tool-permission';
import type { Attachment } from '#shared/records/attachment';
import type { ToolDescription } from '#shared/records/connector';

import { agentRequestService } from '../agents/requests/agent-request-service';
import { eventBus } from '../core/event-bus';
import { appRepo } from '../database/repos/app-repo';
import { assistantRepo } from '../database/repos/assistant-repo';
import { taskRepo } from '../database/repos/task-repo';
import type { ConnectorSourceService } from '../integrations/connector-source';
import { provideConnectorSources } from '../integrations/tools/connector-tool-service';
import { knowledgeIndexService } from '../knowledge/knowledge-index-service';
import { knowledgeService } from '../knowledge/knowledge-service';
import { useKnowledge } from '../knowledge/knowledge.fixture';
import { clearRateLimitMarks } from '../providers/gateway/rate-limit';
import { workerPool } from '../workers/worker-pool';
import type { AssistantQuestion } from './ask-model';
import { assistantService, cancelAssistantRequest } from './assistant-service';
import { storeMessage } from './conversation-log';
import { answerRun, followRuns } from './run-results';

// Measuring models in the background would take answers from the script.
vi.mock('../providers/classification/classification-queue');

const given = useKnowledge();

const status = { status: 'ready', statusLabel: 'Ready', statusDetail: '' } as const;
const tool = (name: string, permission: ToolPermission | null, description = '') => ({
  name,
  description,
  inputSchema: null,
  permission,
});
/**
 * Shared by the tests and held by the fake connector, so it is emptied in place and not replaced.
 */
const called: unknown[] = [];
/**
 * One tool that reads, one whose permission is unknown, and one that destroys. The tests expect
 * the unknown one to be treated as changing data.
 */
const CRM_TOOLS = [tool('find', 'read'), tool('create', null), tool('purge', 'destructive')];
const crmWith = (tools: readonly ToolDescription[]): ConnectorSourceService => ({
  source: 'mcp',
  list: () => [{ id: 'crm', name: 'CRM', enabled: true, status, tools }],
  // The password in the result lets a test see that it is gone before the model reads it.
  async run(_, name, args) {
    called.push([name, args]);
    return { id: 7, password: 'hunter2' };
  },
});
const crm = crmWith(CRM_TOOLS);

beforeEach(() => {
  called.length = 0;
  // The sources outlive a test, so they are taken away here. A test without connectors offers the
  // model no tools of theirs.
  provideConnectorSources([]);
});

const ask = (message: string, more: Partial<AssistantQuestion> = {}) =>
  assistantService.chat({ message, ...more });
/**
 * The server notes other requests too, and those without a chat drop out.
 */
const chats = () => given.server.calls.flatMap(({ chat }) => chat ?? []);
/**
 * The first entry is the system message with the instructions, and the last is what the model was
 * asked just now.
 */
const lastPrompt = () =>
  chats()
    .at(-1)
    ?.messages.map(({ role, text }) => `${role}: ${text}`) ?? [];
const stored = (id: string) => assistantRepo.listMessages(id).map(({ content }) => content);
/**
 * A call is plain JSON in the text of the reply, which is why it can also follow ordinary words.
 */
const call = (name: string, args: object = {}) =>
  JSON.stringify({ useConnector: { connectorId: 'crm', tool: name, arguments: args } });

function hearText(): string[] {
  const heard: string[] = [];
  onTestFinished(
    eventBus.on(IPC_EVENTS.agentActivity, ({ payload }) => {
      if (payload.type === 'model_delta') heard.push(payload.chunk);
    }),
  );
  return heard;
}

test('an answer is shown while it comes, stored, and known to the next question', async () => {
  const heard = hearText();
  // Each entry of `text` arrives as a piece of its own.
  given.server.script.push({ text: ['Hello', ' Ada'] });
  const { sessionId, text } = await ask(' Hi ', { operationId: 'o1' });
  expect([text, heard.join('')]).toEqual(['Hello Ada', 'Hello Ada']);
  expect(stored(sessionId)).toEqual(['Hi', 'Hello Ada']);
  await ask('Again', { sessionId });
  // The instructions are cut off, which leaves the earlier turn and the new question.
  expect(lastPrompt().slice(1)).toEqual(['user: Hi', 'assistant: Hello Ada', 'user: Again']);
  await expect(ask(' ')).rejects.toThrow('Type a message or attach a file.');
  await expect(ask('Hi', { sessionId: 'gone' })).rejects.toThrow('was deleted');
});

test('the end of a long file reaches the model, also for the next question', async () => {
  // 4500 lines of 8 characters make 36,000, and the notice comes after them. `textContent` holds
  // only the first 12,000, so the end can come from nowhere but the full data.
  const text = `${'Table 3\n'.repeat(4500)}§ 9 Notice is given in March.`;
  const lease: Attachment = {
    name: 'lease.txt',
    mimeType: 'text/plain',
    size: text.length,
    kind: 'text',
    dataBase64: Buffer.from(text).toString('base64'),
    textContent: text.slice(0, 12_000),
  };
  const { sessionId } = await ask('When?', { attachments: [lease] });
  expect(lastPrompt().at(-1)).toContain('given in March.');
  // The text of the file is kept apart from what the user typed.
  expect(stored(sessionId)[0]).toBe('When?');
  const refusal = { status: 400, error: 'Your prompt exceeds the context length.' };
  given.server.script.push(refusal, refusal);
  await ask('Where does it say so?', { sessionId });
  // Compares the last two requests: the later one was sent after a refusal, is shorter, and still
  // holds the end of the file.
  const [before, after] = chats()
    .slice(-2)
    .map(({ messages }) => messages.at(-1)?.text ?? '');
  expect(before).toContain('given in March.');
  expect(after).toContain('given in March.');
  expect(after?.length).toBeLessThan(before?.length ?? 0);
});

test('the latest page and the latest answer go along whole', async () => {
  // About 14,000 characters, far longer than the other turns. Eight more answers follow before the
  // prompt that is checked, so the page is no longer among the latest messages by then.
  const page = `\`\`\`html\n<html>${'<p>Coffee</p>\n'.repeat(1000)}</html>\n\`\`\``;
  given.server.script.push(page);
  const { sessionId } = await ask('Draw a plan');
  for (let count = 0; count < 7; count++) await ask('And then?', { sessionId });
  given.server.script.push('x'.repeat(5000));
  await ask('Tell me more', { sessionId });
  await ask('Add a break', { sessionId });
  expect(lastPrompt()).toContain(`assistant: ${page}`);
  expect(lastPrompt()).toContain(`assistant: ${'x'.repeat(5000)}`);
});

test('a stopped answer leaves its question', async () => {
  const { id: sessionId } = assistantRepo.createSession();
  // The server sends one piece and then neither ends nor fails, so the answer stays open for the
  // checks below.
  given.server.script.push({ text: ['Half'], ending: 'silence' });
  const heard = hearText();
  const answer = ask('Long story', { sessionId, operationId: 'o2' });
  // The rejection comes before anything awaits it further down. Without this handler it would
  // count as unhandled.
  answer.catch(() => {});
  // Once the first piece is there, the turn is surely running.
  await vi.waitFor(() => expect(heard).toEqual(['Half']));
  // A window that was loaded again waits for it, too.
  const question = { sessionId, content: 'Long story' };
  expect(assistantService.turns()).toMatchObject([{ operationId: 'o2', question }]);
  // Another window may not know that the chat is busy.
  await expect(ask('And?', { sessionId })).rejects.toThrow('This chat is still answering.');
  // Set up before the stop because there is nothing to rejoin afterwards, and awaited after it.
  const rejoined = expect(assistantService.rejoin('o2')).rejects.toThrow('Stopped.');
  // The second id belongs to no answer, so there is nothing to stop.
  expect([cancelAssistantRequest('o2'), cancelAssistantRequest('o3')]).toEqual([true, false]);
  await expect(answer).rejects.toMatchObject({ message: 'Stopped.', code: 'ASSISTANT_CANCELLED' });
  await rejoined;
  expect([assistantService.turns(), await assistantService.rejoin('o2')]).toEqual([[], null]);
  // The half answer was shown but is not stored.
  expect(stored(sessionId)).toEqual(['Long story']);
});

test('no secret of a project is in any request', async () => {
  const projectPath = join(given.folder, 'shop');
  mkdirSync(join(projectPath, 'config'), { recursive: true });
  const write = (name: string, text: string) => writeFileSync(join(projectPath, name), text);
  // Each place gets a secret of its own kind: files known by their names, keys inside a readme,
  // and a password within a database address.
  write('.env', 'DB=hunter2-env');
  write('config/secrets.yaml', 'a: hunter2-yaml');
  write('config/site.ts', '');
  write('README.md', '# Shop\napi_key: hunter2abc\ntoken = hunters-two');
  write('package.json', '{"x":"postgres://ada:hunter2@db/app"}');
  // The name looks harmless, but the link leads to the secret file.
  symlinkSync('.env', join(projectPath, 'README.txt'));
  await ask('What is this?', { projectPath });
  const [instructions = ''] = lastPrompt();
  // The listing shows the folder with `site.ts` alone, so the name of the file beside it is left
  // out too.
  expect(instructions).toContain('config/\n  site.ts\n');
  expect(instructions).toContain('# Shop\napi_key');
  // Looks through all requests to the server and not just the last prompt.
  expect(JSON.stringify(given.server.calls)).not.toMatch(/hunter|secrets\.yaml|\.env/);
});

test('the files of a small folder are read, and of a large one those that are named', async () => {
  const projectPath = join(given.folder, 'offers');
  mkdirSync(join(projectPath, 'old'), { recursive: true });
  const write = (name: string, text: string) => writeFileSync(join(projectPath, name), text);
  // The total stands after 6000 characters of terms, so it is only found if the file is read to
  // its end.
  write('offer-north.txt', `${'Terms\n'.repeat(1000)}Total: 1,200`);
  write('old/offer-south.txt', 'Total: 900');
  // The first line only calls a function and must stay readable. The second holds a password as
  // text and must not.
  write('login.ts', 'const token = readToken(request);\nconst password = "correct-horse";');
  write('old/id_rsa', 'hunter2');
  await ask('Compare the two offers in this folder', { projectPath });
  // The pattern spans lines and also asks for an order: the south offer comes before the north
  // one.
  expect(lastPrompt()[0]).toMatch(/Total: 900[^]*Total: 1,200/);
  expect(lastPrompt()[0]).toContain('token = readToken(request);\nconst password: [redacted]');
  // Thirty more files make the folder a large one, so only the file that the question names is
  // read.
  for (let count = 0; count < 30; count++) write(`${count}.txt`, 'Note');
  await ask('What does the offer south say?', { projectPath });
  expect(lastPrompt()[0]).toContain('Total: 900');
  expect(lastPrompt()[0]).not.toMatch(/Total: 1,200|hunter2/);
});

test('a scan in a folder is read once for all questions', async () => {
  const projectPath = join(given.folder, 'scans');
  mkdirSync(projectPath);
  writeFileSync(join(projectPath, 'invoice.pdf'), '%PDF');
  // The real method is kept so that workers other than the one for PDFs still do their work.
  const call = workerPool.call.bind(workerPool);
  const readings = vi.fn(() => Promise.resolve({ text: 'Total: 70' }));
  const spy = vi.spyOn(workerPool, 'call');
  onTestFinished(() => spy.mockRestore());
  // Object() hands back the same promise and only loosens its type.
  spy.mockImplementation((worker, ...rest): Promise<never> =>
    worker === 'pdf' ? Object(readings()) : call(worker, ...rest),
  );
  for (const question of ['How much is it?', 'And without tax?']) {
    await ask(question, { projectPath });
    expect(lastPrompt()[0]).toContain('Total: 70');
  }
  // Two questions, one reading: the text was kept from the first to the second.
  expect(readings).toHaveBeenCalledOnce();
});

test('a tool that writes waits for the user and runs once; others chat meanwhile', async () => {
  provideConnectorSources([crm]);
  const heard = hearText();
  // The long note shows that the request for approval holds the arguments uncut.
  const args = { name: 'Ada', note: 'n'.repeat(900) };
  given.server.script.push(call('create', args));
  const answer = ask('Add Ada', { operationId: 'o4', approvalMode: 'review' });
  // The request comes up while the answer is still pending. The expectation inside throws until
  // then, which makes waitFor try again.
  const request = await vi.waitFor(() => {
    const [found] = agentRequestService.pending('o4');
    expect(found).toBeDefined();
    return found;
  });
  expect(request).toMatchObject({
    description: 'running "create", which changes data',
    command: JSON.stringify(args, null, 2),
  });
  // The first conversation still waits for its approval here, and another is answered all the
  // same.
  expect(await ask('And you?', { sessionId: assistantRepo.createSession().id })).toMatchObject({
    text: 'You said: And you?',
  });
  expect(called).toEqual([]);
  // Pushed only now, as the other conversation would have used it up.
  given.server.script.push('Ada is added.');
  agentRequestService.answer({ requestId: request?.id ?? '', decision: 'approve' });
  const { text, sessionId } = await answer;
  // The single entry shows that the approved tool ran once.
  expect([text, called]).toEqual(['Ada is added.', [['create', args]]]);
  expect(stored(sessionId)).toEqual(['Add Ada', 'Ada is added.']);
  expect(lastPrompt().at(-1)).toMatch(
    /^user: Result of create:\n{"id":7,"password":"\[redacted]"/i,
  );
  // The call was held back from the windows and only the words were shown.
  expect(heard.join('')).not.toContain('useConnector');
});

test.each([
  ['purge', 'auto', '"purge" is not available on that connector.'],
  ['create', 'readOnly', '"create" changes data, and this agent is set to read-only.'],
] as const)('the tool %s is refused in the mode %s', async (name, approvalMode, refusal) => {
  provideConnectorSources([crm]);
  given.server.script.push(call(name));
  await ask('Do it', { approvalMode });
  // A refusal does not fail the question. It goes to the model as the result of its call.
  expect(lastPrompt().at(-1)).toContain(refusal);
  expect(called).toEqual([]);
});

test('a model that only ever calls tools is stopped, and a failure tells what was called', async () => {
  provideConnectorSources([crm]);
  // Four calls are scripted and only three are made. The prompt for the fourth reply already asks
  // for a summary, and since another call comes instead, a fixed sentence takes its place.
  given.server.script.push(...Array.from({ length: 4 }, () => call('find')));
  const { text, sessionId } = await ask('Find', { approvalMode: 'auto' });
  expect(lastPrompt().at(-1)).toContain('Say what is still to be done.');
  expect([text, called.length]).toEqual([
    'I could not finish that with the connectors available.',
    3,
  ]);
  // The tool runs, and the request that carries its result then fails. What the tool did remains,
  // so the conversation has to say that it was called.
  given.server.script.push(call('create'), { status: 400, error: 'No.' });
  await expect(ask('Add', { sessionId, approvalMode: 'auto' })).rejects.toThrow();
  expect(stored(sessionId).at(-1)).toContain('"create" had been called already');
});

test('of many tools, those that the question is about are offered', async () => {
  const others = Array.from({ length: 80 }, (_, index) => tool(`misc_${index}`, 'read', 'Other'));
  // The one that fits stands behind 80 others, so it can come first only by its match with the
  // question.
  provideConnectorSources([crmWith([...others, tool('openInvoices', 'read')])]);
  const { sessionId } = await ask('Which invoices are open?');
  expect(lastPrompt()[0]).toContain('- crm / openInvoices\n- crm / misc_0 — Other');
  // No word here matches the tool, so it is still offered because of the question before.
  await ask('And since May?', { sessionId });
  expect(lastPrompt()[0]).toContain('- crm / openInvoices\n');
});

test('a call with words before it is made, by the name of its connector, too', async () => {
  provideConnectorSources([crm]);
  const heard = hearText();
  // First a tool that does not exist, then words followed by a call that gives the connector's
  // name in place of its id, then the answer.
  given.server.script.push(
    call('search'),
    `I'll look now. ${call('find').replace('"crm"', '"CRM"')}`,
    'Here it is.',
  );
  expect(await ask('Find Ada')).toMatchObject({ text: 'Here it is.' });
  expect(called).toEqual([['find', {}]]);
  // The words before the call are shown, the call itself is not.
  expect(heard.join('')).toBe("I'll look now. Here it is.");
  expect(lastPrompt().join('\n')).toContain('If you can correct the call, send it again.');
});

test('a limit of all providers tells when to come back', async () => {
  // The marks of a limit outlive the test and would hold back the requests of the next ones.
  onTestFinished(() => clearRateLimitMarks());
  given.server.script.push({ status: 429, retryAfter: '65' });
  await expect(ask('Hi')).rejects.toThrow(
    'All AI providers are currently rate-limited. Please try again in about 1m 5s.',
  );
});

test('a document answers in its own words, without a model', async () => {
  const { id, title } = await knowledgeService.add({
    title: 'Returns',
    content: 'Parcels can be sent back within thirty days.',
    enhanceWithAi: false,
  });
  // Waits for the index, without which the question would find no passage.
  await knowledgeIndexService.indexDocument(id);
  const before = chats().length;
  const reply = await ask('When can parcels be sent back?', { knowledgeDocumentId: id });
  expect(reply).toMatchObject({ grounding: { documentTitle: title, blocks: 1, matched: 1 } });
  expect(reply.text).toBe(
    'Here is the passage from “Returns” that matches:\n\n**From this document**\n\nParcels can be sent back within thirty days.',
  );
  // As many chats as before means that no model was asked.
  expect(chats()).toHaveLength(before);

  knowledgeService.setAnsweringMode(id, { enhanceWithAi: true });
  const { sessionId } = reply;
  await ask('And parcels?', { sessionId, knowledgeDocumentId: id });
  expect(lastPrompt()[0]).toContain('thirty days');
  // Instructions, the earlier question, its answer, and the new question.
  expect(lastPrompt()).toHaveLength(4);
  await ask('And now?', { sessionId });
  // Without the document the turns about it are left out, so only the instructions and the
  // question go along.
  expect(lastPrompt()).toHaveLength(2);
  await expect(ask('Hm?', { knowledgeDocumentIds: ['gone'] })).rejects.toThrow(
    'This knowledge item no longer exists. Index it',
  );
});

test('a question can go to a library of more than 250 documents', async () => {
  const ids: string[] = [];
  for (let count = 0; count < 260; count++) {
    const content = `The oven of city ${count} shows E${count}.`;
    const { id } = await knowledgeService.add({ title: `Oven ${count}`, content });
    ids.push(id);
  }
  writeSchemasWith(z);
  // The question passes the schema of the channel first, so a limit there on the number of ids
  // would fail the test as well.
  const input = contracts().chat.input?.().parse({
    message: 'What does the oven of city 259 show?',
    knowledgeDocumentIds: ids,
  });
  for (const id of ids) await knowledgeIndexService.indexDocument(id);
  // An input left undefined would become an empty message, which the service refuses.
  expect(await assistantService.chat(input ?? { message: '' })).toMatchObject({
    grounding: { documentTitle: 'All 260 documents' },
  });
  // Only the last of the 260 documents holds this code, so the search has to reach all of them.
  expect(lastPrompt()[0]).toContain('shows E259.');
});

test('what an app gives as plain text keeps its lines', () => {
  const { id: sessionId } = assistantRepo.createSession();
  appRepo.upsert({ id: 'APP', name: 'App', workflowId: 'w', previewFormat: 'text' });
  taskRepo.create({
    id: 'T',
    name: 'T',
    workflowId: 'w',
    status: 'CREATED',
    input: { appId: 'APP' },
  });
  storeMessage(sessionId, 'user', 'Run', 'T');
  // Handed over directly, since this test has nothing that listens for runs.
  answerRun(taskRepo.update('T', { status: 'COMPLETED', reply: '{\n  "a": 1\n}' }));
  // The fence keeps the line breaks and the indent of the JSON.
  expect(stored(sessionId)).toEqual(['Run', '```\n{\n  "a": 1\n}\n```']);
});

test('each end of a run is told once in the conversation that started it', () => {
  const { id: sessionId } = assistantRepo.createSession();
  const add = (id: string) => {
    taskRepo.create({ id, name: id, workflowId: 'w', status: 'CREATED' });
    storeMessage(sessionId, 'user', `Run ${id}`, id);
  };
  // The time of completion is now unless the patch gives one, and null stands for a run that goes
  // on. The update is then announced as the app would do it.
  const end = (id: string, patch: Parameters<typeof taskRepo.update>[1]) => {
    const task = taskRepo.update(id, { completedAt: new Date().toISOString(), ...patch });
    if (task) eventBus.publish(IPC_EVENTS.taskUpdated, task);
  };
  add('T1');
  // Ends before anything listens. Its reply is still expected below, so followRuns has to catch up
  // when it starts.
  end('T1', { status: 'COMPLETED', reply: ' Done. ' });
  // Orvane was not there to hear of it.
  onTestFinished(followRuns());
  // A newer conversation is there to show that a result goes to the one that started the run.
  assistantRepo.createSession('Another one, which is open now');
  for (const id of ['T2', 'T3']) add(id);
  // Not an end, so it must leave no message.
  end('T2', { status: 'EXECUTING', completedAt: null });
  end('T2', { status: 'BLOCKED' });
  // The same time of completion means the same end, even though the task has changed, so it is not
  // told again.
  end('T2', { status: 'BLOCKED', completedAt: taskRepo.get('T2')?.completedAt, name: 'New name' });
  end('T3', { status: 'FAILED', errorMessage: 'No disk.' });
  // A second later the time of completion differs, so the next end of the same run counts as a new
  // one.
  vi.useFakeTimers({ now: Date.now() + 1000 });
  onTestFinished(() => void vi.useRealTimers());
  // A completed run without a reply still gets a message, so its end does not pass unnoticed.
  end('T3', { status: 'COMPLETED', reply: null });
  expect(stored(sessionId)).toEqual([
    'Run T1',
    'Done.',
    'Run T2',
    'Run T3',
    'Run blocked.',
    'No disk.',
    expect.stringContaining('produced no text answer'),
  ]);
});
