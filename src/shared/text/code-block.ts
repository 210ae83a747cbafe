import { validateJson } from '#shared/templates/documents/json-document';

/** The text as Markdown that shows it as it is. It may hold fences of its own. */
export function codeBlock(text: string): string {
  const longest = Math.max(2, ...[...text.matchAll(/`{3,}/g)].map(([marks]) => marks.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}\n${text}\n${fence}`;
}

/** An answer as Markdown: JSON and markup would lose their lines without a block of their own. */
export function answerAsMarkdown(answer: string): string {
  const isMarkup = /^\s*<[!?]?[a-z-][\w:-]*(?:\s|\/?>)/i.test(answer);
  return isMarkup || (/^\s*[[{]/.test(answer) && validateJson(answer).ok)
    ? codeBlock(answer)
    : answer;
}
