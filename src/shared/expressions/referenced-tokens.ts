import { TEMPLATE_HELPERS } from '#shared/templates/helper-names';

/** The words of a tag. Quotes stay on, and keep a text with blanks together. */
export function splitTagArguments(text: string): string[] {
  return text.match(/"(?:\\[^]|[^"\\])*"|'(?:\\[^]|[^'\\])*'|\S+/g) ?? [];
}

/**
 * The inside of a tag, without the keyword of a section. One that is never closed matches as well, up
 * to the end of the text: no later one could be closed either, and a search from each would take long.
 */
const TAGS = /\{\{\{?(?:#\w+\s+)?([^}]*)(\}|)/g;

const PATHS = /\b(?:input|results|steps|variables|secrets|env)\.[\w.[\]]+/g;

const CONSTANTS: ReadonlySet<string> = new Set(['true', 'false', 'null', 'undefined']);

/** The names and paths that a text refers to, each once. */
export function collectReferencedTokens(text: string): string[] {
  const words = [...text.matchAll(TAGS)]
    .filter(([, , end]) => end)
    .flatMap(([, inner = '']) => splitTagArguments(inner))
    .filter(isReference)
    .map((word) => word.replace(/^[!+\-~]+/, ''));
  return [...new Set([...words, ...(text.match(PATHS) ?? [])])].filter(Boolean);
}

/** Helpers, constants, texts, numbers and operators refer to nothing. */
function isReference(word: string): boolean {
  const isName = /[\p{L}_$]/u.test(word) && !/^(["'])[^]*\1$/.test(word);
  return isName && !TEMPLATE_HELPERS.has(word) && !CONSTANTS.has(word);
}
