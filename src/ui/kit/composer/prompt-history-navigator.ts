/** Recalls earlier prompts with the arrow keys, the way a terminal recalls commands. */
export class PromptHistoryNavigator {
  /** The entry that shows; nothing while the user writes. */
  private index: number | undefined;
  /** What the user was writing when the recall began. */
  private draft = '';

  /**
   * For each key press in a prompt field. `entries` are the earlier prompts, the oldest first. When
   * the key was `handled`, the field takes `value`.
   */
  navigate(
    event: KeyboardEvent,
    current: string,
    entries: readonly string[],
  ): { readonly handled: boolean; readonly value: string } {
    const field = event.target;
    const isRecall =
      field instanceof HTMLTextAreaElement && entries.length > 0 && asksForRecall(event, field);
    if (!isRecall) return { handled: false, value: current };
    event.preventDefault();
    const value = this.step(event.key === 'ArrowUp' ? -1 : 1, current, entries);
    // Once the field has taken the text.
    setTimeout(() => field.setSelectionRange(field.value.length, field.value.length));
    return { handled: true, value };
  }

  /** Call it when a prompt is sent. */
  reset(): void {
    this.index = undefined;
    this.draft = '';
  }

  private step(by: 1 | -1, current: string, entries: readonly string[]): string {
    if (this.index === undefined) this.draft = current;
    const index = Math.max(0, (this.index ?? entries.length) + by);
    const value = entries[index] ?? this.draft;
    if (index < entries.length) this.index = index;
    else this.reset();
    return value;
  }
}

/** Up from the very start of the text, down from its very end. */
function asksForRecall(event: KeyboardEvent, field: HTMLTextAreaElement): boolean {
  if (event.altKey || event.ctrlKey || event.metaKey || event.isComposing) return false;
  const { value, selectionStart, selectionEnd } = field;
  const isCaretAt = (place: number) => selectionStart === place && selectionEnd === place;
  if (event.key === 'ArrowUp') return !value || isCaretAt(0);
  return event.key === 'ArrowDown' && isCaretAt(value.length);
}
