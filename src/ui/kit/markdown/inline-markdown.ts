import { HeldMarkup, escapeHtml } from './held-markup';

const IMAGE_SOURCE = /^(?:https?:|data:image\/(?:png|jpeg|gif|webp);base64,)/i;
const LINK_TARGET = /^(?:https?:|mailto:|[#/.])/i;

/**
 * In the order in which they apply: a longer mark before the one that it begins with. What opens has
 * no blank behind it, and what closes none before it: "2 * 3 * 4" is no emphasis. "_" is a mark at the
 * borders of words alone: names such as user_service_test.py are full of them.
 */
const EMPHASIS: readonly (readonly [pattern: RegExp, markup: string])[] = [
  [/\*\*\*(?![\s*])([^*]+)(?<!\s)\*\*\*/g, '<strong><em>$1</em></strong>'],
  [/\*\*(?!\s)((?:[^*]|\*(?!\*))+)(?<!\s)\*\*/g, '<strong>$1</strong>'],
  [/(?<![\p{L}\p{N}_])__(?!_)(.+?)(?<!_)__(?![\p{L}\p{N}_])/gu, '<strong>$1</strong>'],
  [/~~(?!\s)((?:[^~]|~(?!~))+)(?<!\s)~~/g, '<del>$1</del>'],
  [/(?<!\*)\*(?![\s*])([^*]+)(?<!\s)\*(?!\*)/g, '<em>$1</em>'],
  [/(?<![\p{L}\p{N}_])_(?!_)(.+?)(?<!_)_(?![\p{L}\p{N}_])/gu, '<em>$1</em>'],
];

/** One line of Markdown as HTML. Addresses are finished first, so that no mark changes them. */
export function renderInline(line: string): string {
  const held = new HeldMarkup();
  const value = (text: string) => toAttribute(held.release(text));
  let text = escapeHtml(line)
    .replace(/`([^`]+)`/g, (_, code: string) => held.hold(`<code>${code}</code>`))
    .replace(/&lt;(https?:\/\/[^\s&]+)&gt;/g, (_, address: string) =>
      held.hold(`${linkTo(value(address))}${address}</a>`),
    );
  text = replaceBrackets(text, '![', (alt, source) =>
    IMAGE_SOURCE.test(source)
      ? held.hold(
          `<img src="${value(source)}" alt="${value(alt)}" loading="lazy" referrerpolicy="no-referrer">`,
        )
      : undefined,
  );
  text = replaceBrackets(text, '[', (label, target, before) =>
    before !== '!' && LINK_TARGET.test(target)
      ? `${held.hold(linkTo(value(target)))}${label}${held.hold('</a>')}`
      : undefined,
  );
  for (const [pattern, markup] of EMPHASIS) text = text.replace(pattern, markup);
  return held.release(text);
}

const linkTo = (target: string): string => `<a href="${target}" target="_blank" rel="noopener">`;

/** Code inside an address or a description counts as its text. */
const toAttribute = (markup: string): string =>
  markup.replace(/<[^>]*>/g, '').replaceAll('"', '&quot;');

/**
 * Replaces each `[label](target)` for which `render` has something, in time in line with the text's
 * length.
 */
function replaceBrackets(
  text: string,
  opening: '[' | '![',
  render: (label: string, target: string, before: string) => string | undefined,
): string {
  const nextBracket = finder(text, ']');
  const nextParenthesis = finder(text, ')');
  let result = '';
  let copied = 0;
  for (let start = text.indexOf(opening); start >= 0;) {
    const labelStart = start + opening.length;
    const labelEnd = nextBracket(labelStart);
    if (labelEnd < 0) break;
    let targetEnd = text[labelEnd + 1] === '(' ? nextParenthesis(labelEnd + 2) : -1;
    // Addresses may hold a pair of their own: ".../Mercury_(planet)".
    const inner = targetEnd < 0 ? -1 : text.lastIndexOf('(', targetEnd);
    if (inner > labelEnd + 1) {
      const [after = ''] = /^[^\s()]*\)/.exec(text.slice(targetEnd + 1, targetEnd + 500)) ?? [];
      targetEnd += after.length;
    }
    const markup =
      targetEnd < 0
        ? undefined
        : render(
            text.slice(labelStart, labelEnd),
            text.slice(labelEnd + 2, targetEnd),
            text[start - 1] ?? '',
          );
    if (markup !== undefined) {
      result += text.slice(copied, start) + markup;
      copied = targetEnd + 1;
    }
    start = text.indexOf(opening, markup === undefined ? start + 1 : copied);
  }
  return result + text.slice(copied);
}

/** Finds the next place of a character for positions that only grow, reading the text once. */
function finder(text: string, character: string): (from: number) => number {
  let found = -2;
  return (from) => {
    if (found !== -1 && found < from) found = text.indexOf(character, from);
    return found;
  };
}
