import type { TextEdit } from '#shared/bridge-messages';

import type { Session } from '../browser/session';

const KEYS: Readonly<Record<TextEdit, string>> = {
  cut: 'X',
  copy: 'C',
  paste: 'V',
  selectAll: 'A',
};
const CONTROL = 2;
const META = 4;

/**
 * Does what the keys for it do. A page may not read the clipboard by itself, and an editor with keys
 * of its own hears of it like of any other.
 */
export function editText(session: Session, edit: TextEdit): void {
  const letter = KEYS[edit];
  const key = {
    key: letter.toLowerCase(),
    code: `Key${letter}`,
    windowsVirtualKeyCode: letter.charCodeAt(0),
    modifiers: process.platform === 'darwin' ? META : CONTROL,
  };
  session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [edit] });
  session.tell('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
}
