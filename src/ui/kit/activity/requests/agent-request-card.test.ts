/*
 * Drives the request card through its DOM, with a fake bridge that records the answers sent and
 * fake timers that move the clock. The helper show creates the card and returns functions that
 * swap the request, find buttons and press keys. Each of them that changes something lets 20 ms
 * pass, so that the view has caught up before the next check.
 */
import { TestBed } from '@angular/core/testing';

import type { AgentRequest } from '#shared/agent/requests';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { someRequests } from '../activity.fixture';
import { AgentRequestCardComponent } from './agent-request-card';

describe('AgentRequestCardComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Shared by all the tests, which therefore spread them into copies instead of changing them. The
  // approval has the id R1, the question R2.
  const [approval, question] = someRequests() as [AgentRequest, AgentRequest];

  beforeEach(() => {
    // Replaces Date along with the timers, so that advancing the time also moves the countdown.
    vi.useFakeTimers();
    bridge = installFakeBridge();
    bridge.answer('agent:answerRequest', () => ({ answered: true }));
  });
  afterEach(() => {
    vi.useRealTimers();
    bridge.remove();
  });

  async function show(request: AgentRequest) {
    const fixture = TestBed.createComponent(AgentRequestCardComponent);
    const element: HTMLElement = fixture.nativeElement;
    const set = async (shown: AgentRequest) => {
      fixture.componentRef.setInput('request', shown);
      await vi.advanceTimersByTimeAsync(20);
    };
    await set(request);
    // Searches anew on each call, since buttons can be replaced. Without a match it returns
    // undefined, and the ?. of the callers skips the click silently.
    const button = (label: string) =>
      [...element.querySelectorAll('button')].find(({ textContent }) =>
        textContent.includes(label),
      );
    const press = async (key: string, target: Element | null = element, ctrlKey = false) => {
      // Has to bubble, because the key listener sits on an element above the options and the text
      // field.
      target?.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true }));
      await vi.advanceTimersByTimeAsync(20);
    };
    return { element, set, button, press };
  }
  const answers = () => bridge.payloadsOf('agent:answerRequest');

  it('takes no click that was meant for the request before', async () => {
    const { set, button } = await show(approval);
    // Outlasts the pause in which a new request takes no answer.
    await vi.advanceTimersByTimeAsync(500);
    button('Allow once')?.click();
    button('Allow once')?.click();
    // Same card, new id: the pause begins again, so the click that follows 20 ms later must send
    // nothing.
    await set({ ...approval, id: 'next' });
    button('Allow once')?.click();
    expect(answers()).toEqual([{ requestId: 'R1', decision: 'approve' }]);
    await vi.advanceTimersByTimeAsync(500);
    button('Reject')?.click();
    expect(answers()[1]).toEqual({ requestId: 'next', decision: 'reject' });
  });

  it('shows a command as it runs, whatever it is made to look like', async () => {
    const { element } = await show({
      ...approval,
      command: `npm test \u202Etxt.x mr\u200B${' '.repeat(300)}\u05D0${'\n'.repeat(90)}rm -r src\n  done`,
    } as AgentRequest);
    // The two invisible signs become their code points, 300 spaces become "300 blanks" and 90 line
    // feeds "90 line breaks", which makes the four marks. The single line feed and two spaces
    // before "done" are too short for a mark and stay.
    const command = element.querySelector('pre');
    expect(command?.textContent).toBe(
      '$ npm test U+202Etxt.x mrU+200B300 blanks\u05D090 line breaksrm -r src\n  done',
    );
    expect(command?.querySelectorAll('mark')).toHaveLength(4);
    // A word can be read, and reorders nothing.
    expect(command?.querySelector('bdi')?.textContent).toBe('\u05D0');
    // Nothing of the command may be left below the visible part of the box.
    expect(command?.scrollHeight).toBe(command?.clientHeight);
  });

  it('shows what would change in a file', async () => {
    const change = { before: 'const port = 3000;', after: 'const port = 8080;' };
    const { element } = await show({ ...approval, command: undefined, change } as AgentRequest);
    await vi.waitFor(() => expect(element.querySelector('.cm-deletedChunk')).not.toBeNull());
    expect(element.querySelector('.cm-deletedChunk')?.textContent).toBe(change.before);
    expect(element.querySelector('.cm-insertedLine, .cm-changedLine')?.textContent).toBe(
      change.after,
    );
  });

  it('answers a question from the keyboard', async () => {
    const { element, press } = await show(question);
    await vi.advanceTimersByTimeAsync(500);
    const options = element.querySelector('.options');
    const field = element.querySelector('textarea');
    await press('2', options);
    await press('3', options);
    await press('r', options);
    expect(document.activeElement).toBe(field);
    // Inside the field a digit is text, so the choice made before must survive it.
    await press('1', field);
    expect(options?.querySelector('[aria-checked=true]')?.textContent).toContain('US dollar');
    field!.value = '  rounded ';
    // Setting the value from code fires no event, so the component has to be told by hand.
    field!.dispatchEvent(new Event('input'));
    await press('Enter', field, true);
    expect(answers()).toEqual([{ requestId: 'R2', choices: ['usd'], text: 'rounded' }]);
  });

  it('says how long the user has', async () => {
    const { element, set } = await show({
      ...approval,
      expiresAt: new Date(Date.now() + 4_500_000).toISOString(),
    });
    const remaining = () => element.querySelector('.remaining');
    const text = () => remaining()?.textContent.trim();
    // 4,500,000 ms are 4,500 seconds; the minutes run past 60 instead of turning into hours.
    expect(text()).toBe('75:00');
    await set({ ...approval, expiresAt: new Date(Date.now() + 59_000).toISOString() });
    expect(remaining()?.classList).toContain('urgent');
    // Eleven seconds or so past the end, where the countdown has to stop at zero and not go
    // negative.
    await vi.advanceTimersByTimeAsync(70_000);
    expect(text()).toBe('0:00');
    await set({ ...approval, expiresAt: null });
    expect(remaining()).toBeNull();
  });
});
