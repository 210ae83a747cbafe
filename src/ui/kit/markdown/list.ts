import { renderInline } from './inline-markdown';

interface Item {
  /** Columns before the marker; a tab counts as two. */
  readonly indent: number;
  readonly ordered: boolean;
  /** Of an ordered one, as written. */
  readonly number: string;
  readonly content: string;
}

export function readItem(line: string | undefined): Item | undefined {
  const match = /^(\s*)(?:[-+*]|(\d+)\.)\s+(\S.*)$/.exec(line ?? '');
  if (!match) return undefined;
  const [, space = '', number = '', content = ''] = match;
  return { indent: space.replaceAll('\t', '  ').length, ordered: number !== '', number, content };
}

/**
 * The list that begins at a line, with the lists inside its items, and the line after it. It counts
 * from its first number: what stands between two items, such as code, makes them two lists.
 */
export function renderList(
  lines: readonly string[],
  start: number,
  { indent, ordered, number }: Item,
): { html: string; next: number } {
  let next = start;
  let items = '';
  let hasTasks = false;
  for (;;) {
    const item = readItem(lines[next]);
    if (!item || item.indent !== indent || item.ordered !== ordered) break;
    next++;
    const task = /^\[([ xX])\]\s+(\S.*)$/.exec(item.content);
    hasTasks ||= task !== null;
    let content = task
      ? checkbox(task[1] !== ' ') + renderInline(task[2] ?? '')
      : renderInline(item.content);
    for (let inner = readItem(lines[next]); inner && inner.indent > indent;) {
      const nested = renderList(lines, next, inner);
      content += nested.html;
      next = nested.next;
      inner = readItem(lines[next]);
    }
    items += `<li${task ? ' class="task-list-item"' : ''}>${content}</li>`;
  }
  const tag = ordered ? 'ol' : 'ul';
  const from = ordered && Number(number) !== 1 ? ` start="${Number(number)}"` : '';
  const attributes = `${from}${hasTasks ? ' class="task-list"' : ''}`;
  return { html: `<${tag}${attributes}>${items}</${tag}>`, next };
}

const checkbox = (done: boolean): string =>
  `<input type="checkbox" disabled${done ? ' checked' : ''} aria-label="${done ? 'Completed' : 'Not completed'}"> `;
