/*
 * Tests the assistant page as a whole, in a real router, against a fake bridge instead of the
 * desktop process. `beforeEach` sets up the channels, whose replies read `chats` and `messages`,
 * so a test prepares these before it calls `open` and can change them later. `open` returns
 * helpers that act like a user and wait for the page to settle. An answer stays pending until the
 * test resolves it through `answers`, which makes the time in between testable. Events such as
 * stored messages reach the page through `bridge.tell`.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import type { AssistantMessage, AssistantSession } from '#shared/records/assistant';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { AgentRequestService } from '../../services/agent-requests';
import { KnowledgeStore } from '../../services/knowledge-store';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import AssistantComponent from './assistant';

const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  hasApiKey: false,
  model: 'trial',
  models: ['trial'],
  modelClassifications: { trial: ['general'] },
  active: true,
};
/**
 * The `status` decides whether a document can be used: `beforeEach` offers `a` as indexed and `b`
 * as not indexed, and a test links to each.
 */
const document = (id: string, status: string) => ({
  id,
  title: `Document ${id}`,
  enhanceWithAi: true,
  index: { status, indexEmbeddingModel: null, indexEmbeddingProviderId: null },
});

describe('qx-assistant', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  // Replies read this variable when they are called, so a test may assign a new array, even after
  // the page was opened.
  let chats: AssistantSession[];
  let messages: AssistantMessage[];
  /** By the text of the question. */
  let answers: Map<string, PromiseWithResolvers<string>>;

  // Does what the other side does with a message: keeps it for later loads and tells the window
  // about it. Ids follow the length of the list (`M0`, `M1`), and whatever is passed in replaces
  // the defaults, among them the role `user`.
  const store = (message: Partial<AssistantMessage> & { readonly sessionId: string }) => {
    const stored: AssistantMessage = {
      id: `M${messages.length}`,
      role: 'user',
      content: '',
      taskId: null,
      createdAt: new Date().toISOString(),
      ...message,
    };
    messages.push(stored);
    bridge.tell('event:assistant-message-stored', stored);
  };
  const chat = (id: string, more: Partial<AssistantSession> = {}): AssistantSession => ({
    id,
    title: `Chat ${id}`,
    isPinned: false,
    projectPath: null,
    knowledgeDocumentId: null,
    contextKind: null,
    contextId: null,
    createdAt: '2027-01-01T00:00:00.000Z',
    updatedAt: '2027-01-01T00:00:00.000Z',
    ...more,
  });

  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    chats = [];
    messages = [];
    answers = new Map();
    bridge.answer('provider:list', () => [agent]);
    bridge.answer('workflow:list', () => []);
    bridge.answer('apps:categories:list', () => []);
    bridge.answer('agent:pendingRequests', () => []);
    bridge.answer('task:recentFolders', () => []);
    bridge.answer('knowledge:list', () => [document('a', 'indexed'), document('b', 'not_indexed')]);
    bridge.answer('assistant:sessions:list', () => ({
      sessions: chats,
      total: chats.length,
      hasMore: false,
    }));
    // The id comes from the number of chats: the first created is `C1`, but `C2` if one was there
    // before. Tests rely on that. New chats go to the front of the list.
    bridge.answer('assistant:session:create', (input) => {
      const created = chat(`C${chats.length + 1}`, Object(input));
      chats.unshift(created);
      return created;
    });
    // Replies with the changed chat but leaves `chats` as it is, so a later load of the list would
    // show the old state.
    bridge.answer('assistant:session:update', (input) => {
      const { id, ...changes } = Object(input);
      return { ...chats.find((each) => each.id === id), ...changes };
    });
    bridge.answer('assistant:session:messages', (input) =>
      messages.filter(({ sessionId }) => sessionId === Object(input).sessionId),
    );
    // Stores the question at once, then waits for the test, and stores the answer before it
    // returns. The page thus hears of the stored answer by event before the call itself ends.
    bridge.answer('assistant:chat', async (input) => {
      const { sessionId, message } = Object(input);
      store({ sessionId, content: message });
      const answer = Promise.withResolvers<string>();
      // Kept by the text of the question, so two open questions in one test need different texts,
      // or the second takes the place of the first.
      answers.set(message, answer);
      const text = await answer.promise;
      store({ sessionId, role: 'assistant', content: text });
      return { text, sessionId, skillsUsed: ['tidy'] };
    });
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open(address = '/assistant') {
    TestBed.configureTestingModule({
      providers: [
        ...windowProviders,
        provideRouter([{ path: 'assistant', component: AssistantComponent }]),
      ],
    });
    const harness = await RouterTestingHarness.create();
    await harness.navigateByUrl(address);
    const page = harness.fixture.nativeElement as HTMLElement;
    // `globalThis` is needed because `document` is the maker of knowledge documents in this file.
    globalThis.document.body.append(page);
    // Gives timers and replies of the bridge 20 ms to run before it asks Angular whether it is
    // stable.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await harness.fixture.whenStable();
    };
    await settle();
    // Looked up anew at each call, so a test doesn't hold on to an element that the page has
    // replaced since.
    const field = () => page.querySelector<HTMLTextAreaElement>('[aria-label=Message]')!;
    return {
      page,
      settle,
      field,
      conversation: () => page.querySelector('qx-conversation')?.textContent ?? '',
      // Setting `value` fires no event, so `input` is sent by hand, and Enter follows when the
      // page has taken in the text. Nothing here checks that the question was sent, which lets
      // tests use it for questions that must be held back.
      async ask(text: string) {
        field().value = text;
        field().dispatchEvent(new InputEvent('input'));
        await settle();
        field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
        await settle();
      },
      async click(name: string) {
        // `waitFor` tries again as long as the lookup throws, so a control that appears a little
        // later is still found.
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
    };
  }

  // The page makes up the operation id itself. Reading it from the payload lets a test address
  // events to that very question. For a question that was not sent the result is undefined.
  const operationOf = (question: string) =>
    Object(bridge.payloadsOf('assistant:chat').find((input) => Object(input).message === question))
      .operationId;

  it('shows an answer while it is written, then the stored one with what is known of it', async () => {
    const { ask, settle, conversation, field } = await open();
    await ask('Why?');
    expect(field().value).toBe('');
    expect(conversation()).toContain('Thinking…');
    const news = { scopeId: operationOf('Why?'), at: new Date().toISOString() };
    bridge.tell('event:agent-activity', { ...news, type: 'delay', reason: 'Ollama is busy.' });
    await settle();
    expect(conversation()).toContain('Ollama is busy.');
    bridge.tell('event:agent-activity', { ...news, type: 'delay', reason: '' });
    bridge.tell('event:agent-activity', {
      ...news,
      type: 'model_delta',
      turn: 1,
      chunk: 'Because of',
      chars: 10,
    });
    // The user changes an earlier answer meanwhile.
    const sessionId = chats[0]?.id ?? null;
    // A message of the assistant in the same chat that isn't the awaited answer. It must not end
    // the answer in progress, whose text is expected right after.
    const earlier = { id: 'E', role: 'assistant', content: 'Earlier', createdAt: '2020' } as const;
    bridge.tell('event:assistant-message-stored', { ...earlier, sessionId, taskId: null });
    await vi.waitFor(() => expect(conversation()).toContain('Because of'));
    answers.get('Why?')?.resolve('Because of the sea.');
    await vi.waitFor(() => expect(conversation()).toContain('tidy'));
    // One match means that the stored question took the place of the one shown at first. The next
    // line asks the same of the written and the stored answer.
    expect(conversation().match(/Why\?/g)).toHaveLength(1);
    expect(conversation().match(/Because of/g)).toHaveLength(1);
  });

  it('begins one chat for two clicks, and takes it again when nothing was asked in it', async () => {
    chats = [chat('one')];
    store({ sessionId: 'one', content: 'Why?' });
    const { click, conversation, page, settle } = await open();
    // Both clicks begin before either has settled, so the second comes while the first chat may
    // still be being created.
    await Promise.all([click('New Chat'), click('New Chat')]);
    expect(bridge.payloadsOf('assistant:session:create')).toHaveLength(1);

    page.querySelector<HTMLElement>('#chat-one')?.click();
    await settle();
    expect(conversation()).toContain('Why?');
    // The chat from before is still without a question, so it is taken again and the count of
    // created chats stays at 1.
    await click('New Chat');
    expect(conversation()).not.toContain('Why?');
    expect(bridge.payloadsOf('assistant:session:create')).toHaveLength(1);
  });

  it('shows a new question to whoever was reading further up', async () => {
    chats = [chat('one')];
    store({ sessionId: 'one', content: 'Why?' });
    const { page, ask, settle } = await open();
    const scroller = page.querySelector<HTMLElement>('[aria-label=Conversation]')!;
    // Fixed at 5000 so that the positions 900 and 500 lie well above the end.
    Object.defineProperty(scroller, 'scrollHeight', { value: 5000 });
    // Two positions, the second smaller, make this a movement upwards and not just a place in the
    // middle.
    for (const top of [900, 500]) {
      scroller.scrollTop = top;
      scroller.dispatchEvent(new Event('scroll'));
    }
    await settle();
    expect(page.querySelector('.latest')).not.toBeNull();
    await ask('And then?');
    expect(page.querySelector('.latest')).toBeNull();
  });

  it('sends a question with the files that were dropped just before, though they are still read', async () => {
    const { field, settle } = await open();
    const drop = new Event('drop', { bubbles: true, cancelable: true });
    const files = ['a.txt', 'b.txt'].map((name) => new File([name], name));
    // A plain `Event` has no `dataTransfer`, so the files are attached to it by hand.
    field().dispatchEvent(Object.assign(drop, { dataTransfer: { files } }));
    const enter = () =>
      field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
    enter();
    // The second Enter comes while the files may still be read. The expectation below has one
    // entry, so the question must go out once, with both files.
    enter();
    await vi.waitFor(() => expect(bridge.payloadsOf('assistant:chat')).not.toEqual([]));
    await settle();
    expect(bridge.payloadsOf('assistant:chat')).toMatchObject([
      { attachments: [{ name: 'a.txt' }, { name: 'b.txt' }] },
    ]);
  });

  it('keeps each answer in its chat, and the next question out of a busy one', async () => {
    chats = [chat('one'), chat('two')];
    const { ask, click, conversation, settle } = await open();
    await ask('First');
    // Sent to a chat that still waits for its first answer. The two expected entries show that it
    // did not go out there.
    await ask('Too early');
    await click('Chat two');
    await ask('Second');
    expect(bridge.payloadsOf('assistant:chat')).toMatchObject([
      { sessionId: 'one', message: 'First' },
      { sessionId: 'two' },
    ]);
    answers.get('First')?.resolve('Answer one');
    await settle();
    // The answer arrived while chat two was shown. It must not appear here, but be there when the
    // user goes back to chat one.
    expect(conversation()).not.toContain('Answer one');
    await click('Chat one');
    expect(conversation()).toContain('Answer one');
  });

  it('leaves a chat that was deleted in another window while it answered', async () => {
    chats = [chat('one'), chat('two')];
    const { ask, settle, conversation, page } = await open();
    await ask('First');
    // Changed before the event is told, so that a reload of the list which the event may cause
    // doesn't bring the chat back.
    chats = chats.slice(1);
    bridge.tell('event:assistant-session-deleted', { id: 'one' });
    await settle();
    expect(conversation()).not.toContain('First');
    expect(page.textContent).not.toContain('Chat one');
    await ask('Second');
    // One chat is left, so the new one gets the id `C2`. The question therefore went to a fresh
    // chat and not to chat two.
    expect(bridge.payloadsOf('assistant:chat').at(-1)).toMatchObject({ sessionId: 'C2' });
  });

  it('asks for approvals only while the chat that needs them is shown', async () => {
    chats = [chat('one'), chat('two')];
    const { ask, click } = await open();
    await ask('Delete it');
    const requests = TestBed.inject(AgentRequestService);
    bridge.tell('event:agent-request', {
      id: 'R',
      scopeId: operationOf('Delete it'),
      kind: 'approval',
      surface: 'assistant',
      context: '',
      action: 'call_mcp_tool',
      description: 'running "drop"',
      createdAt: new Date().toISOString(),
    } as never);
    // While the chat is shown, it claims the request itself. After the change to chat two nobody
    // does, and the request is back among the unclaimed ones.
    expect(requests.unclaimed()).toEqual([]);
    await click('Chat two');
    expect(requests.unclaimed()).toMatchObject([{ id: 'R' }]);
  });

  it('goes on with an answer that was asked for before the window was loaded', async () => {
    chats = [chat('one'), chat('two')];
    store({ sessionId: 'one', content: 'Why?' });
    store({ sessionId: 'two', content: 'Lost' });
    const answer = Promise.withResolvers<object>();
    // `messages[0]` is the question "Why?" of chat one. The question in chat two has no turn,
    // which is the difference this test looks at.
    bridge.answer('assistant:turns', () => [{ operationId: 'O', question: messages[0] }]);
    bridge.answer('assistant:rejoin', () => answer.promise);
    const { ask, click, conversation } = await open();
    expect(conversation()).toContain('Thinking…');
    await ask('Too early');
    // The turn that was taken up again keeps the chat busy just as one begun here would, so
    // nothing is sent.
    expect(bridge.payloadsOf('assistant:chat')).toEqual([]);
    // Stored before the reply resolves, in the same order as in the usual `assistant:chat` answer.
    store({ sessionId: 'one', role: 'assistant', content: 'Because.' });
    answer.resolve({ text: 'Because.', sessionId: 'one', skillsUsed: ['tidy'] });
    await vi.waitFor(() => expect(conversation()).toContain('tidy'));
    expect(conversation()).not.toContain('No answer followed');
    await click('Chat two');
    // A stored question with neither an answer nor an open turn is reported as unanswered.
    expect(conversation()).toContain('No answer followed');
  });

  it('leaves the question of an answer that was stopped', async () => {
    const { ask, click, conversation } = await open();
    bridge.answer('assistant:cancel', () => ({ cancelled: true }));
    // Uses `reply` to give the whole envelope with `ok: false`, so the error keeps its code. It
    // waits until the page has asked to cancel, as a stopped call ends after that.
    bridge.reply('assistant:chat', async () => {
      await vi.waitFor(() => expect(bridge.payloadsOf('assistant:cancel')).toHaveLength(1));
      return { ok: false, error: { code: 'ASSISTANT_CANCELLED', message: 'Stopped.' } };
    });
    await ask('Why?');
    // This reply replaces the one that stores questions, so the test stores it itself. `C1` is the
    // chat that the first question created.
    store({ sessionId: 'C1', content: 'Why?' });
    await click('Stop the answer');
    await vi.waitFor(() => expect(conversation()).toContain('Stopped before a reply'));
    expect(conversation()).toContain('Why?');
    await ask('Shorter, please');
    // The `s` flag lets the dots run across line breaks. The pattern checks the order as well: the
    // stopped question stays above the new one.
    expect(conversation()).toMatch(/Why\?.*Stopped before a reply.*Shorter, please/s);
  });

  it('begins a chat of its own for other knowledge', async () => {
    chats = [chat('one')];
    // Assigned directly and without an event, since no page is open yet to hear of it.
    messages = [
      { id: 'M', sessionId: 'one', role: 'user', content: 'Old', taskId: null, createdAt: '1' },
    ];
    const { ask, conversation } = await open('/assistant?knowledge=a');
    expect(conversation()).not.toContain('Old');
    expect(conversation()).toContain('Document a');
    // The query has been taken in and is gone from the address, while the document stays chosen.
    expect(TestBed.inject(Router).url).toBe('/assistant');
    await ask('What is in it?');
    expect(bridge.payloadsOf('assistant:session:create')).toMatchObject([
      { contextKind: 'rag', contextId: 'a' },
    ]);
    expect(bridge.payloadsOf('assistant:chat')).toMatchObject([
      { sessionId: 'C2', knowledgeDocumentId: 'a' },
    ]);
  });

  it('remembers the folder that an earlier chat looks into', async () => {
    chats = [chat('one', { projectPath: '/shop' })];
    const { click } = await open();
    await click('Remove the folder shop');
    // The chat's own record is changed too, with `null` for no folder, and not just what the page
    // shows.
    expect(bridge.payloadsOf('assistant:session:update')).toContainEqual({
      id: 'one',
      projectPath: null,
    });
  });

  it('asks nobody about a document that is gone', async () => {
    const { ask } = await open('/assistant?knowledge=a');
    bridge.answer('knowledge:list', () => []);
    // The page has loaded the document already. A second load is needed before the store knows
    // that it is gone.
    await TestBed.inject(KnowledgeStore).load();
    await ask('What is in it?');
    expect(bridge.payloadsOf('assistant:chat')).toEqual([]);
    expect(shownToasts()).toEqual([expect.stringContaining('no longer exists')]);
    await ask('Anything else?');
    // The refused question also dropped the document, so the next one goes out without any.
    expect(bridge.payloadsOf('assistant:chat')).toMatchObject([{ knowledgeDocumentId: null }]);
  });

  it('says why a linked document or app cannot be used', async () => {
    await open('/assistant?knowledge=b&app=gone');
    expect(shownToasts()).toEqual([
      expect.stringContaining('“Document b” is not ready for retrieval (not indexed).'),
      expect.stringContaining('That app no longer exists.'),
    ]);
  });

  it('runs an app in a chat, which keeps what was entered and is named after the app', async () => {
    const field = { id: 'who', key: 'who', label: 'Who', type: 'text', width: 'full' };
    const letter = {
      id: 'a',
      name: 'Letter',
      enabled: true,
      formFields: [field],
      formLayout: null,
    };
    // Completed from the start, so no progress has to be played. Its `input` holds the value
    // "Ada", which the test doesn't type anywhere.
    const run = { id: 'T', status: 'COMPLETED', input: { appId: 'a', values: { who: 'Ada' } } };
    bridge.answer('apps:list', () => [letter]);
    bridge.answer('apps:runs', () => []);
    bridge.answer('apps:run', () => run);
    bridge.answer('task:get', () => run);
    bridge.answer('task:steps', () => []);
    bridge.answer('task:outputs', () => []);
    bridge.answer('humanWork:list', () => []);
    bridge.answer('workflow:pendingApprovals', () => []);
    // Stores the entry and an answer to it, both with the id of the run, as the page doesn't write
    // them into the conversation itself.
    bridge.answer('assistant:session:append', (input) => {
      const { sessionId, content, taskId } = Object(input);
      store({ sessionId, content, taskId });
      store({ sessionId, role: 'assistant', content: 'Dear Ada', taskId });
    });
    const { page, click, field: message, conversation } = await open('/assistant?app=a&newChat=1');
    // As long as the form of the app is open, the message field is closed. It opens again when the
    // run has ended.
    expect(message().disabled).toBe(true);
    await click('Run');
    expect(bridge.payloadsOf('assistant:session:append')).toMatchObject([
      { sessionId: 'C1', role: 'user', taskId: 'T', title: 'Letter' },
    ]);
    expect(conversation()).toContain('Dear Ada');
    expect(message().disabled).toBe(false);
    const form = () => page.querySelector<HTMLElement>('qx-assistant-app-card .body');
    expect(form()?.hidden).toBe(true);

    await click('Run again');
    expect(form()?.hidden).toBe(false);
    // The value can't come from typing, so it must have been filled in from the input of the
    // earlier run.
    await vi.waitFor(() => expect(form()?.querySelector('input')?.value).toBe('Ada'));
  });

  it('ends a run only when its rejection is confirmed, and says when that failed', async () => {
    chats = [chat('one')];
    // `W` is also the id of the human work below, and `T` that of the task in the message. These
    // ids bring the approval into the conversation.
    const gate = { taskId: 'T', workItemId: 'W', message: 'Send it?', expiresAt: Date.now() + 1e6 };
    bridge.answer('task:get', () => ({ id: 'T', status: 'WAITING_APPROVAL', source: 'assistant' }));
    bridge.answer('task:steps', () => []);
    bridge.answer('workflow:pendingApprovals', () => [gate]);
    bridge.answer('humanWork:list', () => [
      { id: 'W', taskId: 'T', title: 'Letter', description: '', status: 'pending', createdAt: '1' },
    ]);
    bridge.answer('workflow:rejectStep', () => {
      throw new Error('This approval is no longer active. Refresh the work queue.');
    });
    store({ sessionId: 'one', content: 'Write', taskId: 'T' });
    const { click, conversation } = await open();
    await vi.waitFor(() => expect(conversation()).toContain('Send it?'));
    await click('Reject');
    // The first click just asks for confirmation. The rejection is sent with the second, and its
    // error is then shown in the conversation.
    expect(bridge.payloadsOf('workflow:rejectStep')).toEqual([]);
    await click('Confirm reject');
    expect(bridge.payloadsOf('workflow:rejectStep')).toMatchObject([{ taskId: 'T' }]);
    await vi.waitFor(() => expect(conversation()).toContain('no longer active'));
  });

  it('takes fifty questions, and counts down before', async () => {
    chats = [chat('one')];
    const question = (index: number) => ({ sessionId: 'one', id: `Q${index}`, content: 'And?' });
    // The limit counts questions: 46 of 50 leave the 4 that the page announces.
    for (let index = 0; index < 46; index++) store(question(index));
    const { page, settle, field } = await open();
    expect(page.textContent).toContain('4 more messages fit');
    // These arrive as events while the page is open, so the count has to follow without a reload.
    // With the fiftieth, index 49, the field closes.
    for (let index = 46; index < 50; index++) store(question(index));
    await settle();
    expect(page.textContent).toContain('This chat is full.');
    expect(field().disabled).toBe(true);
  });
});
