/** The id of the element that a page begins at. */
export const EDITED_ID = 'orvane-edited';

/** Elements that can be seen, and have no id of their own. */
const STARTS =
  /<(?!(?:html|head|meta|title|style|script|link)\b)([a-z][a-z0-9]*)(?=[\s/>])(?![^<>]*\sid\s*=)[^<>]*>/gi;
const IN_VIEW = `<style>#${EDITED_ID}{scroll-margin-top:45vh}</style>`;

/** Finds where the user writes, by what changes from one page to the next. */
export class EditedPlace {
  private visit: number | undefined;
  private content = '';
  private page = '';
  /** The number of the element in its page, from 1. None at the beginning. */
  private element = 0;

  /**
   * The page, with the last edited place marked. Another look of the same content has it there too.
   * With another `visit` it belongs to another template, which is read from its top.
   */
  mark(visit: number, content: string, page: string): string {
    if (visit !== this.visit) {
      this.element = 0;
    } else if (content !== this.content) {
      const end = firstDifference(this.page, page);
      this.element = [...page.slice(0, end).matchAll(STARTS)].length;
    }
    this.visit = visit;
    this.content = content;
    this.page = page;
    return this.element > 0 ? withMark(page, this.element) : page;
  }
}

function firstDifference(one: string, other: string): number {
  const shorter = Math.min(one.length, other.length);
  let index = 0;
  while (index < shorter && one[index] === other[index]) index++;
  return index;
}

function withMark(page: string, element: number): string {
  let count = 0;
  const marked = page.replace(STARTS, (start: string, name: string) =>
    ++count === element ? `<${name} id="${EDITED_ID}"${start.slice(name.length + 1)}` : start,
  );
  return marked + IN_VIEW;
}
