/*
 * Tests the agents page as a user meets it, by clicks, keys and visible text, with a fake bridge
 * answering in place of the main process. Before each test the bridge describes a signed-in user
 * without organization, agents or activity. A test answers some channels anew, calls open to
 * render the page, and works with the helpers it returns. It then checks texts, toasts, focus and
 * the payloads that reached the bridge. Dialogs are rendered outside the page's element, so the
 * helpers search the whole document.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import type { ModelCapabilityProfile, ProviderConfig } from '#shared/records/provider';

import { ToastService } from '../../services/toast';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import AgentsComponent from './agents';
import { agentRecord } from './agents.fixture';
import { AgentEditor } from './editor/agent-editor';
// The page loads these on demand, which takes its time on a busy machine.
import './editor/agent-editor-dialog';
import './errors/agent-error-history-dialog';
import './models/model-classification-dialog';
import './policy/default-policy-dialog';

/**
 * The common part of a recorded error; the test that uses it adds the message and sets its own
 * time.
 */
const failure = {
  providerId: 'a',
  providerName: 'OPENAI',
  op: 'ai:chat',
  at: '2030-01-01T00:00:00.000Z',
};

describe('qx-agents', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let agents: ProviderConfig[];
  beforeEach(() => {
    bridge = installFakeBridge();
    agents = [];
    // The function reads the variable at each call, so a test that assigns a new array changes
    // what the next load returns.
    bridge.answer('provider:list', () => agents);
    bridge.answer('session:status', () => ({ signedIn: true }));
    bridge.answer('session:organization', () => null);
    bridge.answer('settings:get', () => ({ agenticPolicy: DEFAULT_AGENT_POLICY }));
    bridge.answer('agent:stats', () => ({
      providers: [],
      totals: { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 },
    }));
  });
  afterEach(() => bridge.remove());

  // Renders the page with its inputs set before the first change detection, as if it had been
  // opened at an address with those parameters. Answers that matter for the first load must be
  // given to the bridge before this is called.
  async function open(edit?: string, address: Readonly<Record<string, string>> = {}) {
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
    const fixture = TestBed.createComponent(AgentsComponent);
    if (edit) fixture.componentRef.setInput('edit', edit);
    for (const [name, value] of Object.entries(address)) {
      fixture.componentRef.setInput(name, value);
    }
    const page: HTMLElement = fixture.nativeElement;
    // Focus works only on elements that are in the document, and many checks here depend on it.
    document.body.append(page);
    // The short real delay lets the bridge's promises and short timers finish, and whenStable then
    // waits for Angular to render what they changed. What takes longer needs vi.waitFor.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    // The last match wins, so a button in an open dialog comes before one of the same name on the
    // page beneath it. A string must equal the whole label or the trimmed text. The check before
    // the pattern's test matters because a missing label is null, which a pattern would read as
    // the word "null".
    const find = (name: string | RegExp) =>
      [...document.querySelectorAll<HTMLElement>('button, input, [role=option]')].findLast(
        ({ ariaLabel, textContent }) =>
          [ariaLabel, textContent.trim()].some((each) =>
            typeof name === 'string' ? each === name : each && name.test(each),
          ),
      );
    return {
      fixture,
      page,
      settle,
      find,
      // The text of the topmost dialog, or an empty string when none is open, which is how tests
      // see that a dialog has closed.
      dialog: () =>
        [...document.querySelectorAll('cdk-dialog-container')].at(-1)?.textContent ?? '',
      toasts: () => TestBed.inject(ToastService).toasts(),
      async click(name: string | RegExp) {
        // Dialogs load when they are first asked for.
        await vi.waitFor(() => expect(find(name), String(name)).toBeDefined());
        find(name)?.click();
        await settle();
      },
      // Replaces the whole content of the field instead of adding to it. The field keeps the
      // focus, so a press that follows goes to it.
      async type(selector: string, text: string) {
        const field = document.querySelector<HTMLInputElement>(selector);
        if (!field) throw new Error(`There is no ${selector}.`);
        field.focus();
        field.value = text;
        field.dispatchEvent(new Event('input', { bubbles: true }));
        await settle();
      },
      // Sends the key to whatever has the focus. A scripted keydown reaches listeners but sets off
      // nothing the browser does by itself: it types no text and activates no button. It bubbles
      // so that shortcuts heard further up work as well.
      async press(key: string, init: KeyboardEventInit = {}) {
        document.activeElement?.dispatchEvent(
          new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init }),
        );
        await settle();
      },
    };
  }

  // The same path twice: a passing test of the new agent leads to /tasks, a failing one leads
  // nowhere.
  it.each([
    [true, ['/tasks']],
    [false, []],
  ])('leads back to the task that needs the agent, if that answers: %s', async (ok, addresses) => {
    bridge.answer('provider:test', () => ({ ok, message: 'Asked.', models: [] }));
    const { fixture, settle, dialog } = await open(undefined, { new: 'true', returnTo: '/tasks' });
    await vi.waitFor(() => expect(dialog()).toContain('Choose Agent Type'));
    const router = TestBed.inject(Router);
    router.config = [{ path: 'tasks', title: 'Tasks', children: [] }];
    // Mocked, so the address is recorded without the router going there.
    const navigate = vi.spyOn(router, 'navigateByUrl').mockResolvedValue(true);
    // Stands in for filling in and saving the editor: the page reacts to the id of the agent that
    // was saved.
    fixture.debugElement.injector.get(AgentEditor).savedId.set('new');
    await settle();
    expect(navigate.mock.calls.map(([address]) => address)).toEqual(addresses);
  });

  it('leaves the agents to an organization, also before it has any', async () => {
    const team = { inOrganization: true, organizationName: 'Team' };
    bridge.answer('session:organization', () => team);
    const { page, find, press, toasts } = await open();
    expect(page.textContent).toMatch(/Managed by Team.*No agents yet/s);
    expect(find('Add agent')).toBeUndefined();
    // The button is gone, but the shortcut can still be pressed, and has to end in an explanation
    // instead of an editor.
    await press('n', { ctrlKey: true });
    expect(toasts()).toMatchObject([{ title: 'AI Agents are managed by Team' }]);
  });

  it('looks for the models of an Ollama elsewhere', async () => {
    bridge.answer('ollama:checkHealth', () => ({ reachable: false, isLocalTarget: false }));
    // As after a first model was installed.
    const { type, dialog } = await open(undefined, { new: 'local' });
    await vi.waitFor(() => expect(dialog()).toContain('from the Base URL field'));
    await type('#local-url', 'http://gpu.test:11434');
    // The first check names no address and the second the one that was typed. Comparing the whole
    // list also proves that no half-typed address was asked.
    await vi.waitFor(() =>
      expect(bridge.payloadsOf('ollama:checkHealth')).toEqual([
        {},
        { baseUrl: 'http://gpu.test:11434' },
      ]),
    );
  });

  it('says beside the button why a local agent is not saved: its models are a long list', async () => {
    // The record's classifications name only gpt-4o-mini, so llama3.1 has no use yet, and that is
    // what the footer must report.
    agents = [agentRecord({ providerName: 'OLLAMA', apiKeyHeader: null, models: ['llama3.1'] })];
    const { click } = await open('a');
    await click('Update Agent');
    expect(document.querySelector('.qx-dialog-footer')?.textContent).toContain(
      'Still required: llama3.1',
    );
  });

  it('shows the default policy to those who looked for it among the settings', async () => {
    const { page } = await open(undefined, { setting: 'agenticPolicy' });
    await vi.waitFor(() =>
      expect(document.querySelector('qx-default-agent-policy-dialog')).not.toBeNull(),
    );
    page.remove();
  });

  it('adds a hosted agent by keyboard: service, key, test, save', async () => {
    bridge.answer('provider:testDraft', () => ({
      ok: true,
      message: 'Connected to OPENAI',
      models: ['gpt-4o-mini', 'o3'],
    }));
    // Saving has to change what the list returns next, or the new agent could not appear and take
    // the focus at the end. Object() makes the untyped payload spreadable.
    bridge.answer('provider:update', (record) => {
      agents = [agentRecord({ id: 'new', ...Object(record) })];
    });
    const { press, type, dialog, settle } = await open();
    await press('n', { ctrlKey: true });
    await vi.waitFor(() => expect(dialog()).toContain('Choose Agent Type'));
    await settle();
    // Two steps down lead to the hosted type. The click is then sent directly, since a scripted
    // Enter would not activate the focused choice.
    await press('ArrowDown');
    await press('ArrowDown');
    document.activeElement?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    await settle();

    // The list of services is open already.
    expect(document.activeElement?.ariaLabel).toBe('Search options');
    await type('input[aria-label="Search options"]', 'openai');
    await press('Enter');
    await type('#agent-key', 'sk-test');
    // Enter means two things in turn: with an untested key it runs the connection test, and after
    // a passed test it saves.
    await press('Enter');
    // The s flag lets the dot run across line breaks. Of the two models that answered, gpt-4o-mini
    // is the one in use, so o3 is listed as the other.
    expect(dialog()).toMatch(/Connected to OPENAI.*Also answered:\s*o3/s);
    expect(bridge.payloadsOf('provider:testDraft')).toMatchObject([{ apiKey: 'sk-test' }]);

    expect(dialog()).toContain('gpt-4o-mini is used for Chat and Coding.');
    await press('Enter');
    expect(bridge.payloadsOf('provider:update')).toMatchObject([
      {
        providerName: 'OPENAI',
        apiKey: 'sk-test',
        model: 'gpt-4o-mini',
        modelClassifications: { 'gpt-4o-mini': ['general', 'coding'] },
      },
    ]);
    expect(dialog()).toBe('');
    // With the dialog closed, the focus lands on the agent that was just added.
    expect(document.activeElement?.ariaLabel).toBe('OpenAI');
  });

  // The service reports the proposed model as unavailable and claude-9 as its one answer, so the
  // editor switches to claude-9. The advice to choose another model has then been followed already
  // and must not be shown.
  it('takes a model that answered where the service no longer has the proposed one', async () => {
    bridge.answer('provider:testDraft', () => ({
      ok: true,
      message: 'Connected to ANTHROPIC',
      models: ['claude-9'],
      unavailableModels: ['claude-3-5-sonnet-latest'],
      suggestions: ['Choose another default model.'],
    }));
    const { press, type, dialog, settle } = await open();
    await press('n', { ctrlKey: true });
    await vi.waitFor(() => expect(dialog()).toContain('Choose Agent Type'));
    await settle();
    await press('ArrowDown');
    await press('ArrowDown');
    document.activeElement?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    await settle();
    await type('input[aria-label="Search options"]', 'anthropic');
    await press('Enter');
    await type('#agent-key', 'sk-test');
    await press('Enter');
    expect(dialog()).toContain('claude-9 is used for Chat and Coding.');
    expect(dialog()).not.toContain('Choose another');
  });

  it('keeps the editor open until everything is right, and what was typed until it is saved', async () => {
    // Without any model the agent cannot be saved, which makes the first attempt fail before
    // anything is sent.
    agents = [agentRecord({ models: [], model: null, modelClassifications: {} })];
    const { click, dialog, toasts, press, type } = await open('a');
    const modelField = 'input[aria-label="Model name"]';
    await vi.waitFor(() => expect(dialog()).toContain('Add models first'));
    await click('Update Agent');
    expect(toasts()).toMatchObject([{ title: 'Agent not saved' }]);
    expect(bridge.payloadsOf('provider:update')).toEqual([]);

    await click('Add models');
    await type(modelField, 'x');
    await press('Enter');
    expect(toasts().at(-1)?.title).toContain('"x" doesn\'t look like a valid model name');
    await type(modelField, 'llava');
    // A comma adds the typed model just as Enter does.
    await press(',');
    expect(dialog()).toContain('Suggested: Chat, Coding and Vision');

    // Escape with unsaved input asks first, and keeping on must leave llava in place.
    await press('Escape');
    expect(dialog()).toContain('Discard your changes?');
    await click('Keep editing');
    expect(dialog()).toContain('llava');
    await click('Use Chat, Coding and Vision for llava');
    // This time the draft is complete and the service fails, so the dialog has to stay open and
    // name the reason.
    bridge.answer('provider:update', () => Promise.reject(new Error('The disk is full.')));
    await click('Update Agent');
    expect(dialog()).toContain('The disk is full.');

    bridge.answer('provider:update', () => undefined);
    await click('Update Agent');
    // The notice from the first attempt must be gone too, not just followed by a better one.
    expect(toasts().filter(({ title }) => /not saved/i.test(title))).toEqual([]);
  });

  it('asks for the key that was refused, wherever the editor opens otherwise', async () => {
    agents = [agentRecord()];
    // The 401 in the message is what marks the key as refused. The stats hold no row for this
    // agent, so the test result alone decides.
    bridge.answer('provider:test', () => ({ ok: false, message: 'OPENAI responded 401' }));
    const { click, find } = await open();
    await click('Test');
    // A scripted click does not move the focus as a real one does, so it is moved first.
    find('Enter the key again')?.focus();
    await click('Enter the key again');
    await vi.waitFor(() => expect(document.activeElement?.id).toBe('agent-key'));
  });

  it('shows a failed test with its advice, and drops it with its agent', async () => {
    agents = [agentRecord(), agentRecord({ id: 'b', providerName: 'GROQ', baseUrl: '' })];
    bridge.answer('provider:test', () => ({
      ok: false,
      message: 'OPENAI responded 401',
      suggestions: ['Check the API key.'],
    }));
    const { page, click, find, toasts } = await open();
    find('Actions for OpenAI')?.focus();
    await click('Select OpenAI');
    // find returns the last Test button, which belongs to the second agent. Going up to the list
    // and taking its first .test reaches the first agent.
    find('Test')?.closest('ul')?.querySelector<HTMLElement>('.test')?.click();
    await vi.waitFor(() => expect(page.textContent).toContain('Check the API key.'));
    expect(toasts()).toEqual([]);
    expect(find('Remove 1 agent')).toBeDefined();
    // The answer to a removal is the list that remains, here Groq alone.
    bridge.answer('provider:remove', () => agents.slice(1));
    expect(page.textContent).toContain('Key refused');
    await click('Actions for OpenAI');
    // The menu item's text ends in its shortcut, so the pattern takes that in. The plain name
    // afterwards is the button that confirms.
    await click(/^Remove\s*Delete$/);
    await click('Remove');
    expect(page.textContent).not.toContain('Check the API key.');
    // The focus moves on to the agent that is left, and the tick of the removed one no longer
    // counts.
    expect(document.activeElement?.ariaLabel).toBe('Groq');
    expect(find('Remove 1 agent')).toBeUndefined();

    bridge.answer('provider:remove', () => []);
    await click('Actions for Groq');
    await click(/^Remove\s*Delete$/);
    await click('Remove');
    // With no agent left to take the focus, it goes to the message that fills the empty page.
    expect(document.activeElement?.closest('qx-page-state')).not.toBeNull();
  });

  it('keeps the agents that could not be removed, and their ticks', async () => {
    agents = ['a', 'b', 'c'].map((id) => agentRecord({ id }));
    // Removing b fails while a and c go, so one of three remains. The list is reassigned on each
    // success, so every answer reflects the removals before it.
    bridge.answer('provider:remove', (payload) => {
      const { id } = Object(payload);
      if (id === 'b') throw new Error('No.');
      agents = agents.filter((agent) => agent.id !== id);
      return agents;
    });
    const { page, click, toasts, find, settle } = await open();
    // The first choice on the page ticks all the agents at once, as the button for three shows
    // next.
    page.querySelector<HTMLInputElement>('.qx-choice input')?.click();
    await settle();
    await click('Remove 3 agents');
    await click('Remove');
    expect(toasts()).toMatchObject([
      {
        title: 'Some Agents Were Not Removed',
        body: '1 of 3 providers could not be deleted.',
      },
    ]);
    expect(find('Remove 1 agent')).toBeDefined();
    expect(page.querySelectorAll('qx-agent-card')).toHaveLength(1);
  });

  // The same failure has two outcomes. With nothing loaded yet it takes the place of the list;
  // with one agent already there the card stays, and the message says that it shows saved data.
  it('says why there is nothing to show, and keeps what it has when a refresh fails', async () => {
    bridge.answer('provider:list', () => Promise.reject(new Error('The disk is gone.')));
    const { page, click } = await open();
    expect(page.textContent).toMatch(/Agents unavailable.*The disk is gone\./s);
    agents = [agentRecord()];
    bridge.answer('provider:list', () => agents);
    await click('Try again');
    bridge.answer('provider:list', () => Promise.reject(new Error('The disk is gone.')));
    await click('Refresh agents');
    expect(page.querySelectorAll('qx-agent-card')).toHaveLength(1);
    expect(page.textContent).toContain(
      'Showing saved agent configuration because the latest state could not be refreshed. The disk is gone.',
    );
  });

  it('measures a model, and then asks what it is for', async () => {
    agents = [agentRecord({ modelClassifications: {} })];
    bridge.answer('provider:classify', () => ({
      model: 'gpt-4o-mini',
      capabilities: [
        { capability: 'coding', status: 'verified' },
        { capability: 'reasoning', status: 'failed' },
        { capability: 'general', status: 'declared' },
      ],
    }));
    bridge.answer('provider:setModelClassifications', () => agents[0]);
    const { click, dialog, press, settle } = await open();
    await click('Classify gpt-4o-mini');
    await vi.waitFor(() => expect(dialog()).toContain('Orvane ran this model and suggests:'));
    await settle();
    // Verified and declared capabilities are preselected and the failed one is not: coding and
    // general make two.
    expect(dialog()).toContain('2 selected');
    await press('Enter');
    // The classifications are sent with general first, although the measurement named coding
    // first.
    expect(bridge.payloadsOf('provider:setModelClassifications')).toEqual([
      { id: 'a', model: 'gpt-4o-mini', classifications: ['general', 'coding'] },
    ]);
  });

  it('offers what a model has shown that it can do, and is not used for', async () => {
    const capabilities = [
      { capability: 'general', status: 'verified' },
      { capability: 'coding', status: 'verified' },
      { capability: 'reasoning', status: 'failed' },
    ];
    // The record already uses the model for general. Of the two verified capabilities coding is
    // therefore the one left to offer, while reasoning failed and is only reported.
    agents = [
      agentRecord({ capabilityProfile: { capabilities } as unknown as ModelCapabilityProfile }),
    ];
    const { find, page } = await open();
    expect(find('Classify gpt-4o-mini again')?.textContent.trim()).toBe('Use for Coding too');
    expect(page.textContent).toContain('Reasoning failed');
  });

  it('tells what went wrong before, five at a time, and what to do about it', async () => {
    agents = [agentRecord()];
    // Times rise with the index, so entry 5, the refused key, is the newest and must come first.
    // Five to a page puts entries 5 to 1 on the first and Failure 0 alone on the second.
    const recentErrors = Array.from({ length: 6 }, (_, index) => ({
      ...failure,
      message: index === 5 ? 'OPENAI error 401: no' : `Failure ${index}`,
      at: `2030-01-0${index + 1}T00:00:00.000Z`,
    }));
    // Eight errors are counted but six are recorded in detail, which gives the 2 more that the
    // dialog mentions.
    const figures = { errors: 8, runs: 2, tokensTotal: 9, rateLimits: 0 };
    const stats = { ...figures, id: 'a', tokensInput: 4, tokensOutput: 5, recentErrors };
    bridge.answer('agent:stats', () => ({ providers: [stats], totals: figures }));
    const { click, dialog } = await open();
    await click(/^8 errors recorded/);
    await vi.waitFor(() => expect(dialog()).toMatch(/error 401.*enter it again.*Failure 4/s));
    expect(dialog()).toMatch(/2 more\s+failures were counted/);
    expect(dialog()).not.toContain('Failure 0');
    await click('Next page');
    expect(dialog()).toMatch(/Failure 0.*Showing 6 to 6 of\s+6 errors/s);
    bridge.answer('metrics:clearAgentErrors', () => ({ cleared: 8 }));
    await click('Clear history of all agents');
    await click('Clear Error History');
    expect(dialog()).toBe('');
    // Once when the page opened and once after the clearing, so the figures are read again.
    expect(bridge.payloadsOf('agent:stats')).toHaveLength(2);
  });
});
