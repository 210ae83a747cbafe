/**
 * Gives a field another text as if the user had typed the difference: the field reports it with an
 * "input" event, and undo brings the old text back. The caret goes to the end of what changed,
 * unless another place is given.
 */
export function writeFieldText(field: HTMLTextAreaElement, text: string, caret?: number): void {
  const old = field.value;
  const shorter = Math.min(old.length, text.length);
  let start = 0;
  while (start < shorter && old[start] === text[start]) start++;
  let same = 0;
  while (same < shorter - start && old.at(-same - 1) === text.at(-same - 1)) same++;
  const inserted = text.slice(start, text.length - same);

  field.focus();
  field.setSelectionRange(start, old.length - same);
  const isTyped =
    old !== text && document.execCommand?.(inserted ? 'insertText' : 'delete', false, inserted);
  if (!isTyped) {
    field.setRangeText(inserted, start, old.length - same, 'end');
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  if (caret !== undefined) field.setSelectionRange(caret, caret);
}
