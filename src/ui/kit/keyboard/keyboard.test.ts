/*
 * Checks the keyboard helpers with made-up key events. Most cases hand an event straight to the
 * function, so it has no target. Only the last group dispatches it into elements, because there
 * the answer depends on where the key was pressed.
 */
import { KeyboardScopeService } from './keyboard-scope';
import {
  type Platform,
  detectPlatform,
  formatShortcutLabel,
  isPrimaryModifier,
  revealInFolderLabel,
} from './platform';
import { undoRedoFromKeydown } from './undo-redo';

const ctrl = { ctrlKey: true };
/**
 * The code stays empty unless a case sets it, so letters are read from the key alone.
 */
const press = (key: string, modifiers: KeyboardEventInit = {}) =>
  new KeyboardEvent('keydown', { key, bubbles: true, ...modifiers });

describe('KeyboardScopeService', () => {
  it('keeps a chord claimed until its last claim is released', () => {
    const scope = new KeyboardScopeService();
    const releaseFirst = scope.claim(['mod+s']);
    // Both spellings normalize to "mod+s", and one claim counts a chord once, so this adds one and
    // not two.
    const releaseSecond = scope.claim(['mod+s', 'Ctrl+S']);
    releaseFirst();
    // Releasing again changes nothing. Were it counted, 2 - 1 - 1 would give 0 and drop the second
    // claim.
    releaseFirst();
    expect(scope.isClaimed(press('s', ctrl))).toBe(true);
    releaseSecond();
    expect(scope.isClaimed(press('s', ctrl))).toBe(false);
  });

  // Letter case does not matter, but modifiers must match exactly. The Cyrillic key takes its
  // letter from the code KeyK and becomes "mod+k", while ğ is Latin already and stays itself. With
  // Shift the event carries "?", not "/", so that claim misses. A chord of nothing but a plus
  // normalizes to an empty key, which no letter equals.
  it.each([
    ['mod+k', press('K', ctrl), true],
    ['mod+k', press('k', { metaKey: true }), true],
    ['mod+k', press('K', { ctrlKey: true, shiftKey: true }), false],
    ['mod+k', press('k', { ctrlKey: true, altKey: true }), false],
    ['Shift + cmd+P', press('P', { ctrlKey: true, shiftKey: true }), true],
    ['mod+k', press('л', { ctrlKey: true, code: 'KeyK' }), true],
    ['mod+e', press('ğ', { ctrlKey: true, code: 'KeyE' }), false],
    ['F5', press('F5'), true],
    ['f5', press('F5', { shiftKey: true }), false],
    ['mod+shift+/', press('?', { ctrlKey: true, shiftKey: true }), false],
    [' + ', press('k'), false],
  ])('a claim on %j covers the key press: %#', (chord, event, covered) => {
    const scope = new KeyboardScopeService();
    scope.claim([chord]);
    expect(scope.isClaimed(event)).toBe(covered);
  });
});

describe('platform labels', () => {
  // The user agent that matches neither pattern, here an empty one, counts as linux.
  it.each<[string, Platform]>([
    ['Mozilla/5.0 (iPad; CPU OS 17_0)', 'mac'],
    ['Mozilla/5.0 (Macintosh; Intel)', 'mac'],
    ['Mozilla/5.0 (Windows NT 10.0)', 'windows'],
    ['', 'linux'],
  ])('detects the system of %j', (userAgent, platform) => {
    expect(detectPlatform(userAgent)).toBe(platform);
  });

  // Off the mac only mod and alt are rewritten, so shift keeps the case it was written in. On the
  // mac the symbols follow the order of the chord: "alt+mod+C" gives ⌥⌘C.
  it.each<[string, Platform, string]>([
    ['mod+X', 'windows', 'Ctrl+X'],
    ['Shift+alt+C', 'linux', 'Shift+Alt+C'],
    ['mod+shift+p', 'windows', 'Ctrl+shift+p'],
    ['mod+shift+p', 'mac', '⌘⇧p'],
    ['alt+mod+C', 'mac', '⌥⌘C'],
    ['mod+Backspace', 'mac', '⌘⌫'],
  ])('writes %s on %s as %s', (chord, platform, label) => {
    expect(formatShortcutLabel(chord, platform)).toBe(label);
  });

  it('tells the main modifier and the file manager of each system', () => {
    expect(isPrimaryModifier(press('c', { metaKey: true }), 'mac')).toBe(true);
    expect(isPrimaryModifier(press('c', { metaKey: true }), 'linux')).toBe(false);
    // Holding both modifiers counts as neither system's main one.
    expect(isPrimaryModifier(press('c', { metaKey: true, ctrlKey: true }), 'mac')).toBe(false);
    expect(revealInFolderLabel('windows')).toBe('Reveal in File Explorer');
  });
});

describe('undoRedoFromKeydown', () => {
  // Ctrl and Cmd count alike here, whatever the system, and Alt is not looked at.
  it.each([
    [press('z', ctrl), 'undo'],
    [press('Z', { ctrlKey: true, shiftKey: true }), 'redo'],
    [press('y', { metaKey: true }), 'redo'],
    [press('z', { ctrlKey: true, altKey: true }), 'undo'],
    [press('z'), undefined],
    [press('x', ctrl), undefined],
  ])('reads case %# as %s', (event, intent) => {
    expect(undoRedoFromKeydown(event)).toBe(intent);
  });

  it.each([
    ['<input>', undefined],
    ['<button><span></span></button>', undefined],
    ['<qx-select><div></div></qx-select>', undefined],
    ['<div contenteditable="true"><p></p></div>', undefined],
    ['<div contenteditable="plaintext-only"><p></p></div>', 'undo'],
  ])('inside %s gives %s', (html, intent) => {
    const host = document.createElement('div');
    host.innerHTML = html;
    // Starts with a text that the function never returns, so that an expected undefined proves the
    // listener ran.
    let read: string | undefined = 'no event';
    host.addEventListener('keydown', (event) => (read = undoRedoFromKeydown(event)));
    // The last element in document order is the innermost one here, so the key has to be traced up
    // to the control around it.
    [...host.querySelectorAll('*')].at(-1)?.dispatchEvent(press('z', ctrl));
    expect(read).toBe(intent);
  });
});
