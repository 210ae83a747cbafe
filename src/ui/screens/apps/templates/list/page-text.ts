/** As much as a small page shows. */
const MOST = 600;

/** The beginning of a template as its reader will see it, more or less: with names for what is filled in. */
export function pageText(content: string): string {
  return (
    content
      .slice(0, 8000)
      // What a page doesn't show, also where the end of it was cut off.
      .replace(/<(style|script|head|title)\b[^]*?(?:<\/\1\s*>|$)/gi, '')
      .replace(/<\/(?:p|div|h\d|li|tr|section|header)\s*>|<br\s*\/?>/gi, '\n')
      .replace(/<\/t[dh]\s*>/gi, ' ')
      .replace(/<[^<>]*>/g, '')
      .replace(/\{\{\s*[#/][^{}]*\}\}/g, '')
      .replace(/\{\{([^{}]*)\}\}/g, (_, binding: string) => binding.trim().split('.').at(-1) ?? '')
      .replace(/^#+ |\*\*/gm, '')
      // Of the tables of Markdown, the cells.
      .replace(/^[ \t]*\|.*$/gm, (row) => row.replace(/:?-{3,}:?|\|/g, ' '))
      .replace(/[ \t]+/g, ' ')
      .replace(/\s*\n\s*/g, '\n')
      .trim()
      .slice(0, MOST)
  );
}
