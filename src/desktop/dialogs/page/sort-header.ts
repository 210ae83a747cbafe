/*
 * Builds one button per column; a click lets the caller sort, then moves the arrow to that column
 * and turns it as the caller's answer says. The header keeps no order of its own.
 */
import { ChevronDown, ChevronUp } from 'lucide-static';

import { element, icon } from './element';
import type { SortBy } from './entry-order';

const COLUMNS: readonly { by: SortBy; label: string }[] = [
  { by: 'name', label: 'Name' },
  { by: 'modified', label: 'Modified' },
  { by: 'bytes', label: 'Size' },
];

/** The heads of the columns: each sorts by its column, and once more the other way round. */
export function createSortHeader(sort: (by: SortBy) => { isReversed: boolean }): HTMLElement {
  const heads = COLUMNS.map(({ by, label }) => {
    const head = element(
      'button',
      { type: 'button', className: `head ${by}`, tabIndex: -1 },
      label,
    );
    head.onclick = () => mark(head, sort(by).isReversed);
    return head;
  });

  function mark(head: HTMLElement | undefined, isReversed: boolean): void {
    for (const other of heads) other.querySelector('.icon')?.remove();
    head?.append(icon(isReversed ? ChevronUp : ChevronDown));
  }
  // Puts the arrow at the name without calling `sort`, so the caller's entries have to begin in
  // that order.
  mark(heads[0], false);
  return element('div', { className: 'heads' }, ...heads);
}
