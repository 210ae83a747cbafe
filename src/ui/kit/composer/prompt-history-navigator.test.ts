/*
 * Sends real key events to a text area and lets the navigator answer them, with the test acting as
 * the host that puts the returned value into the field. The timers are faked because the navigator
 * moves the caret in a timeout, after the host has set the text.
 */
import { PromptHistoryNavigator } from './prompt-history-navigator';

describe('PromptHistoryNavigator', () => {
  const entries = ['A', 'B', 'C'];
  let navigator: PromptHistoryNavigator;
  let field: HTMLTextAreaElement;

  beforeEach(() => {
    vi.useFakeTimers();
    navigator = new PromptHistoryNavigator();
    field = document.createElement('textarea');
  });
  afterEach(() => vi.useRealTimers());

  /** Presses the key as a host would, and answers the field's text, or "-" for a key that was left alone. */
  function press(key: string, init: KeyboardEventInit = {}, earlier = entries): string {
    let handled = false;
    field.onkeydown = (event) => {
      const result = navigator.navigate(event, field.value, earlier);
      field.value = result.value;
      handled = result.handled;
      expect(event.defaultPrevented).toBe(handled);
    };
    field.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, ...init }));
    // Moves the caret to the end of the recalled text. That is why a second ArrowUp does nothing
    // until the caret is back at the start.
    vi.runAllTimers();
    return handled ? field.value : '-';
  }
  const toStart = () => field.setSelectionRange(0, 0);

  it('steps back from the start of the text, and forward to what was being written', () => {
    field.value = 'draft';
    toStart();
    expect(press('ArrowUp')).toBe('C');
    expect(press('ArrowUp')).toBe('-');
    // The index goes from 2 to 1 and 0 and stops there, so "A" comes twice.
    for (const text of ['B', 'A', 'A']) {
      toStart();
      expect(press('ArrowUp')).toBe(text);
    }
    expect(['ArrowDown', 'ArrowDown', 'ArrowDown'].map((key) => press(key))).toEqual([
      'B',
      'C',
      'draft',
    ]);
    // The draft's return ended the recall, so this text becomes the new draft and comes back
    // unchanged.
    field.value = 'other';
    expect(press('ArrowDown')).toBe('other');
  });

  it('leaves other keys, and a caret inside the text, alone', () => {
    expect(press('ArrowUp', { ctrlKey: true })).toBe('-');
    expect(press('ArrowUp', {}, [])).toBe('-');
    expect(press('Home')).toBe('-');
    field.value = 'text';
    field.setSelectionRange(2, 2);
    expect(press('ArrowUp')).toBe('-');
    expect(press('ArrowDown')).toBe('-');
  });
});
