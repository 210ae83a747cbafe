import { element } from './element';

/** The height of a row in the style sheet. */
const ROW_HEIGHT = 30;
/** Rows drawn beyond both edges, so that scrolling never shows a gap. */
const MARGIN = 8;

/**
 * Draws only the rows of a list that are in sight, so that any number of them scrolls well.
 * `create` makes a row, `update` brings it up to date whenever the list is drawn.
 */
export function createRowsInSight(
  list: HTMLElement,
  create: (index: number) => HTMLElement,
  update: (row: HTMLElement, index: number) => void,
) {
  const space = element('div', { className: 'space' });
  const rows = new Map<number, HTMLElement>();
  let count = 0;
  list.append(space);

  function draw(): void {
    const first = Math.max(0, Math.floor(list.scrollTop / ROW_HEIGHT) - MARGIN);
    const bottom = Math.ceil((list.scrollTop + list.clientHeight) / ROW_HEIGHT);
    const end = Math.min(count, bottom + MARGIN);
    for (const [index, row] of rows) {
      if (index >= first && index < end) continue;
      row.remove();
      rows.delete(index);
    }
    for (let index = first; index < end; index++) {
      let row = rows.get(index);
      if (!row) {
        row = create(index);
        row.style.top = `${index * ROW_HEIGHT}px`;
        space.append(row);
        rows.set(index, row);
      }
      update(row, index);
    }
  }

  list.addEventListener('scroll', draw);
  new ResizeObserver(draw).observe(list);

  return {
    draw,
    /** Starts anew with this many rows. */
    reset(newCount: number): void {
      count = newCount;
      space.style.height = `${count * ROW_HEIGHT}px`;
      space.replaceChildren();
      rows.clear();
    },
    /** Scrolls no further than needed to show a row. */
    reveal(index: number): void {
      const top = index * ROW_HEIGHT;
      const lowest = top + ROW_HEIGHT - list.clientHeight;
      list.scrollTop = Math.max(lowest, Math.min(list.scrollTop, top));
    },
    indexAt: ({ clientY }: MouseEvent) =>
      Math.floor((clientY - space.getBoundingClientRect().top) / ROW_HEIGHT),
    perPage: () => Math.max(1, Math.floor(list.clientHeight / ROW_HEIGHT) - 1),
  };
}
