/** Files of these names may hold comments, and commas behind the last entry: their programs allow it. */
const RELAXED = /(?:^|\/)(?:[tj]sconfig[^/]*|\.eslintrc|devcontainer|\.vscode\/[^/]+)\.json$/i;

/** Whether the text is valid JSON, as the program that reads this file understands it. */
export function isJsonText(path: string, text: string): boolean {
  try {
    JSON.parse(RELAXED.test(path) ? withoutComments(text) : text);
    return true;
  } catch {
    return false;
  }
}

const STRING = String.raw`"[^"\\]*(?:\\.[^"\\]*)*"`;
const COMMENTS = new RegExp(String.raw`(${STRING})|//.*|/\*[^*]*(?:\*(?!/)[^*]*)*(?:\*/)?`, 'g');
const LAST_COMMAS = new RegExp(String.raw`(${STRING})|,(?=\s*[}\]])`, 'g');

const withoutComments = (text: string): string =>
  text
    .replace(/^\uFEFF/, '')
    .replace(COMMENTS, (_match, string?: string) => string ?? ' ')
    .replace(LAST_COMMAS, (_match, string?: string) => string ?? '');
