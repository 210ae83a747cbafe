import { htmlToPlainText } from '#shared/templates/rich-text';
import { printableText } from '#node/printable-text';
import type { DocumentSource } from '#shared/worker-calls/document';

/** The text to write. HTML keeps its headings, and the cells of its tables stay apart. */
export function textOf({ content, sourceFormat }: DocumentSource): string {
  const text = printableText(content);
  if (sourceFormat !== 'html') return text;
  return htmlToPlainText(
    text
      .replace(/<h([1-6])(?:\s[^<>]*)?>/gi, (_, level) => `\n${'#'.repeat(Number(level))} `)
      .replace(/<\/t[dh]\s*>/gi, ' | '),
  );
}
