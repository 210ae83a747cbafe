const CHARACTERS: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
  '&nbsp;': ' ',
};

/** The text of a page. It takes time in proportion to the page, whatever that holds. */
export function stripHtml(html: string): string {
  const text = removeElements(removeElements(html, 'script'), 'style');
  const end = text.lastIndexOf('>') + 1;
  return (text.slice(0, end).replace(/<[^>]*>/g, ' ') + text.slice(end))
    .replace(/&(?:amp|lt|gt|quot|#39|nbsp);/g, (reference) => CHARACTERS[reference] ?? '')
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Removes every element of a kind, up to the first end tag that follows it. */
function removeElements(html: string, name: string): string {
  const begin = new RegExp(`<${name}`, 'gi');
  const end = new RegExp(`</${name}>`, 'gi');
  let text = '';
  let kept = 0;
  for (let found = begin.exec(html); found; found = begin.exec(html)) {
    end.lastIndex = found.index;
    if (!end.test(html)) break;
    text += html.slice(kept, found.index);
    kept = begin.lastIndex = end.lastIndex;
  }
  return text + html.slice(kept);
}
