/**
 * Gives a field another text as if the user had typed the difference: the field reports it with an
 * "input" event, and undo brings the old text back. Without a `caret`, it stands after what changed.
 */
export function writeFieldText(field: HTMLTextAreaElement, text: string, caret?: number): void {
  const { start, oldEnd, newEnd } = changedPart(field.value, text);
  const inserted = text.slice(start, newEnd);
  field.focus();
  field.setSelectionRange(start, oldEnd);
  if (field.value === text || !typeOver(inserted)) {
    field.setRangeText(inserted);
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  field.setSelectionRange(caret ?? newEnd, caret ?? newEnd);
}

/** The texts are the same before `start` and after their ends. */
export function changedPart(
  old: string,
  text: string,
): { readonly start: number; readonly oldEnd: number; readonly newEnd: number } {
  const shorter = Math.min(old.length, text.length);
  let start = 0;
  while (start < shorter && old[start] === text[start]) start++;
  if (splitsCharacter(old, start) || splitsCharacter(text, start)) start--;
  let after = 0;
  while (after < shorter - start && old.at(-after - 1) === text.at(-after - 1)) after++;
  if (splitsCharacter(text, text.length - after)) after--;
  return { start, oldEnd: old.length - after, newEnd: text.length - after };
}

/** Emojis and other rare characters take two places. */
function splitsCharacter(text: string, place: number): boolean {
  return /[\udc00-\udfff]/.test(text.charAt(place));
}

/** Replaces the selection by an edit that can be undone. False where the browser has no such edit. */
function typeOver(text: string): boolean {
  if (!text) return document.execCommand?.('delete');
  // Inserted as text, 300 lines would take a second.
  const markup = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return document.execCommand?.('insertHTML', false, markup);
}
