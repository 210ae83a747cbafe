/*
 * Drives the prompt composer the way a user does, with typed text, keys and clicks, and checks
 * what it emits and shows. A fake bridge stands in for the main process: a test sets its answers,
 * then calls open, which renders the component and returns helpers bound to it. The helpers wait
 * for the page to settle after acting, so a test can check right after awaiting them.
 */
import { TestBed } from '@angular/core/testing';

import type { ProviderConfig } from '#shared/records/provider';

import { layOutLists } from '../../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import type { QueuedPrompt, VibeChatMessage, VibePrompt } from './vibe-chat';
import { VibeComposerComponent } from './vibe-composer';

/**
 * Has just some of the fields of a provider, hence the cast through unknown.
 */
const agent = {
  id: 'PV1',
  providerName: 'OLLAMA',
  hasApiKey: false,
  model: 'trial',
  models: ['trial'],
  modelClassifications: { trial: ['coding'] },
  active: true,
} as unknown as ProviderConfig;

/**
 * A skill that can be called; the last argument overrides single fields to make one that cannot.
 */
const skill = (name: string, description = '', more: object = {}) => ({
  id: name,
  name,
  description,
  source: 'project',
  enabled: true,
  shadowed: false,
  userInvocable: true,
  issues: [],
  ...more,
});

describe('qx-vibe-chat', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let restoreLayout: () => void;
  beforeEach(() => {
    bridge = installFakeBridge();
    restoreLayout = layOutLists();
    // Otherwise an approval mode stored by one test would reach the next.
    localStorage.clear();
    bridge.answer('provider:list', () => [agent]);
  });
  afterEach(() => {
    bridge.remove();
    restoreLayout();
  });

  async function open(inputs: Record<string, unknown> = {}) {
    TestBed.configureTestingModule({ providers: windowProviders });
    const fixture = TestBed.createComponent(VibeComposerComponent);
    // Inputs are set before the first settling, and a test can replace the task id too.
    for (const [name, value] of Object.entries({ taskId: 'TK1', ...inputs })) {
      fixture.componentRef.setInput(name, value);
    }
    const page: HTMLElement = fixture.nativeElement;
    // Has to be in the document, as click looks for its buttons there.
    document.body.append(page);
    const sent: VibePrompt[] = [];
    fixture.componentInstance.promptSent.subscribe((prompt) => sent.push(prompt));
    const settle = async () => {
      // A timer lets promises that are already resolved run their callbacks before Angular is
      // asked whether it is stable.
      await new Promise((resolve) => setTimeout(resolve));
      await fixture.whenStable();
    };
    await settle();
    // The second round is for work that the first one set off.
    await settle();
    const field = page.querySelector<HTMLTextAreaElement>('[aria-label=Prompt]')!;
    return {
      page,
      sent,
      settle,
      field,
      chat: fixture.componentInstance,
      async type(text: string) {
        field.value = text;
        // Setting the value from code fires no event, so the component would not hear of it.
        field.dispatchEvent(new InputEvent('input'));
        await settle();
      },
      async press(key: string, more: KeyboardEventInit = {}) {
        const event = new KeyboardEvent('keydown', {
          key,
          cancelable: true,
          bubbles: true,
          ...more,
        });
        field.dispatchEvent(event);
        await settle();
        // True when a handler took the key for itself; false leaves it to the browser.
        return event.defaultPrevented;
      },
      async click(label: string) {
        // Searches the whole document, not just the component, by exact text or label.
        const button = [...document.querySelectorAll('button')].find(
          (each) => each.textContent.trim() === label || each.ariaLabel === label,
        );
        expect(button, label).toBeDefined();
        button?.click();
        await settle();
      },
      skills: () =>
        [...page.querySelectorAll('[role=option] .name')].map(({ textContent }) => textContent),
    };
  }

  it('sends at the first Enter when an agent was added a moment ago', async () => {
    let agents: ProviderConfig[] = [];
    // The handler reads the variable at each call, so the agent assigned below is found when the
    // providers are asked for again.
    bridge.answer('provider:list', () => agents);
    const { sent, type, press, settle } = await open();
    await type('Build it');
    agents = [agent];
    await press('Enter');
    // Must not send the same prompt a second time.
    await press('Enter');
    await settle();
    expect(sent.map(({ text }) => text)).toEqual(['Build it']);
  });

  it('calls a skill by the beginning of its name', async () => {
    bridge.answer('skills:list', () => [
      skill('tidy', 'Before a review'),
      skill('pre-review'),
      skill('review'),
      skill('revert', '', { enabled: false }),
      skill('revise', '', { issues: [{ severity: 'error' }] }),
      skill('revoke', '', { shadowed: true }),
    ]);
    const { field, sent, skills, type, press } = await open();
    await type('/rev');
    // A name that begins with the letters comes first, then one with a later word that does, then
    // a match in the description. Skills that are disabled, shadowed or have an error are left
    // out.
    expect(skills()).toEqual(['/review', '/pre-review', '/tidy']);
    await press('Escape');
    expect(skills()).toEqual([]);
    await type('/re');
    // From the first entry this goes round to the last, "tidy". Shift+Enter is left to the browser
    // and picks nothing; plain Enter then writes the name into the field and sends nothing.
    await press('ArrowUp');
    expect(await press('Enter', { shiftKey: true })).toBe(false);
    await press('Enter');
    expect([field.value, sent]).toEqual(['/tidy ', []]);
  });

  it("leaves it to the agent's own policy how much it may do, where there is an agent", async () => {
    // The stored mode must not show up in the prompt, whose approvalMode is null.
    localStorage.setItem('qx.vibe.approvalMode', 'readOnly');
    const { field, sent, press } = await open();
    field.value = '  one\n';
    field.dispatchEvent(new InputEvent('input'));
    await press('Enter');
    expect(sent).toMatchObject([{ text: 'one', approvalMode: null, providerId: null }]);
    expect(field.value).toBe('');
  });

  it('keeps a prompt that could neither be sent nor wait', async () => {
    // Twenty is MOST_QUEUED, so the queue has no room left, and busy rules out sending at once.
    const queuedPrompts = Array.from({ length: 20 }, (_, index): QueuedPrompt => ({
      id: `q${index}`,
      text: 'x',
      attachments: [],
      providerId: null,
      model: null,
      queuedAt: 0,
    }));
    const { page, field, sent, type, press } = await open({ busy: true, queuedPrompts });
    await type('one more');
    await press('Enter');
    expect([field.value, sent]).toEqual(['one more', []]);
    expect(page.textContent).toContain('The queue is full.');
  });

  it('changes a waiting prompt, but never to nothing', async () => {
    const prompt = { id: 'q1', text: 'Old', attachments: [], providerId: null, model: null };
    const { page, chat, click, settle } = await open({ queuedPrompts: [prompt] });
    const heard: unknown[] = [];
    chat.queueEdited.subscribe((edited) => heard.push(edited));
    await click('1 queued');
    await click('Edit: Old');
    const field = page.querySelector<HTMLTextAreaElement>('[aria-label="Edit queued prompt"]')!;
    const write = async (text: string) => {
      field.value = text;
      field.dispatchEvent(new InputEvent('input'));
      await settle();
    };
    // Saving blank text emits nothing and leaves the editor open, so the next text goes into the
    // same field.
    await write('  ');
    await click('Save');
    await write(' New ');
    await click('Save');
    expect(heard).toEqual([{ id: 'q1', text: 'New', attachments: [] }]);
  });

  it('asks before it takes everything back', async () => {
    const edit = { id: 'E', at: '', kind: 'edit', title: 'Changed file', detail: 'a.ts' };
    const title = 'Workspace snapshot created.';
    // The commit to go back to is read out of this detail: "abc1234" is what the rollback has to
    // emit.
    const snapshot = {
      id: 'S',
      at: '',
      kind: 'tool',
      title,
      detail: 'Git commit abc1234 — revert',
    };
    const messages: VibeChatMessage[] = [
      { id: 1, role: 'user', text: 'one' },
      {
        id: 2,
        role: 'assistant',
        text: '',
        status: 'done',
        events: [snapshot, edit],
      },
    ];
    const { chat, click } = await open({ messages });
    const heard: string[] = [];
    chat.rollbackRequested.subscribe((commit) => heard.push(commit));
    await click('Undo changes…');
    // The first button only asks; the request goes out after the second one.
    expect(heard).toEqual([]);
    await click('Undo everything');
    expect(heard).toEqual(['abc1234']);
  });
});
