/** The arrow keys' way through a list: past either end it goes on at the other. */
export function nextInTurn<Item>(
  items: readonly Item[],
  current: Item | undefined,
  step: 1 | -1,
): Item | undefined {
  const position = current === undefined ? -1 : items.indexOf(current);
  if (position === -1) return step === 1 ? items[0] : items.at(-1);
  return items[(position + step + items.length) % items.length];
}

/** For the keydown of a menu: moves the focus from entry to entry. */
export function moveFocus(event: KeyboardEvent): void {
  const menu = event.currentTarget;
  if (!['ArrowDown', 'ArrowUp'].includes(event.key) || !(menu instanceof HTMLElement)) return;
  event.preventDefault();
  const entries = [...menu.querySelectorAll<HTMLElement>('button:not(:disabled)')];
  const current = entries.find((entry) => entry === document.activeElement);
  nextInTurn(entries, current, event.key === 'ArrowDown' ? 1 : -1)?.focus();
}
