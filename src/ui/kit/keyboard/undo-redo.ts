import { keyOf } from './keyboard-scope';

const editable = [
  'input',
  'label',
  'textarea',
  'button',
  'a',
  'select',
  'summary',
  'qx-select',
  'qx-variable-picker',
  '[contenteditable="true"]',
].join();

/** Whether the target lies in an element that handles its own keys. */
export function isEditableTarget(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(editable) !== null;
}

/**
 * What a key press asks of a screen with its own history. Inside fields and controls it asks
 * nothing: their own undo applies.
 */
export function undoRedoFromKeydown(event: KeyboardEvent): 'undo' | 'redo' | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined;
  if (isEditableTarget(event.target)) return undefined;
  const key = keyOf(event);
  if (key === 'y') return 'redo';
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return undefined;
}
