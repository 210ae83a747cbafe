/*
 * Translates a key press into an action of the tree, or into undefined for a key it has no use
 * for. The tables are tried in order: plain keys, then letters with the primary modifier, then Alt
 * combinations; what is left depends on the system.
 */
import { type Platform, isPrimaryModifier } from '../../../../kit/keyboard/platform';
import type { EntryAction } from './entry-menu';

export type TreeKey = 'escape' | 'down' | 'up' | 'right' | 'left' | EntryAction;

const PLAIN: Readonly<Record<string, TreeKey>> = {
  Escape: 'escape',
  ArrowDown: 'down',
  ArrowUp: 'up',
  ArrowRight: 'right',
  ArrowLeft: 'left',
};
const WITH_MOD: Readonly<Record<string, TreeKey>> = { c: 'copy', x: 'cut', v: 'paste' };
/** By the place of the key: with Alt, some systems write other letters. */
const WITH_ALT: Readonly<Record<string, TreeKey>> = { KeyC: 'copyPath', KeyR: 'reveal' };

/** What a key asks of the explorer, the way of each system. */
export function treeKeyOf(event: KeyboardEvent, platform: Platform): TreeKey | undefined {
  const { key, code, altKey, shiftKey } = event;
  const isMac = platform === 'mac';
  const hasMod = isPrimaryModifier(event, platform);
  if (PLAIN[key]) return PLAIN[key];
  // Shift is ruled out above, but Caps Lock still gives a capital, so 'C' is looked up as 'c'.
  if (hasMod && !altKey && !shiftKey && WITH_MOD[key.toLowerCase()]) {
    return WITH_MOD[key.toLowerCase()];
  }
  // A Mac needs Alt with its primary modifier, other systems Shift+Alt without Ctrl.
  if (altKey && (isMac ? hasMod : shiftKey && !event.ctrlKey) && WITH_ALT[code]) {
    return WITH_ALT[code];
  }
  if (isMac) {
    if (key === 'Enter' && !hasMod) return 'rename';
    return key === 'Backspace' && hasMod ? 'delete' : undefined;
  }
  if (key === 'F2') return 'rename';
  if (key === 'Enter') return 'open';
  return key === 'Delete' ? 'delete' : undefined;
}
