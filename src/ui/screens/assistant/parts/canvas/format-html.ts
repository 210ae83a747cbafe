import { elementEnd, nextTag } from '../../../../kit/result/html-tags';

const names = (list: string) => new Set(list.split(' '));

/** Spaces before, after and at both ends of these mean nothing, so each of their tags gets a line. */
const BLOCKS = names(
  'html head body title meta link base style script address article aside blockquote center dd details dialog div dl dt fieldset figcaption figure footer form frameset h1 h2 h3 h4 h5 h6 header hgroup hr legend li main menu nav ol optgroup option p pre search section summary table caption colgroup col thead tbody tfoot tr td th template ul',
);
/** Nothing inside of these is touched: spaces count there, or the text is no HTML. */
const KEPT = names('pre textarea script style title svg math');
/** Within a sentence these are part of it. */
const ALSO_WITHIN_TEXT = names('meta link style script template');

/**
 * Gives each block a line and indents what is in it. Text keeps its spaces, so the page looks as
 * before.
 */
export function formatHtmlSource(source: string): string {
  const lines: string[] = [];
  let depth = 0;
  let sentence = '';
  const write = (text: string) => {
    if (text) lines.push('  '.repeat(depth) + text);
  };
  const endSentence = () => {
    write(sentence.trim());
    sentence = '';
  };

  let at = 0;
  for (let tag = nextTag(source, at); tag; tag = nextTag(source, at)) {
    const isKept = KEPT.has(tag.name) && !tag.isClosing;
    const end = isKept ? elementEnd(source, tag) : tag.end;
    // An element without an end holds the rest.
    if (end < 0) break;
    sentence += withPlainSpaces(source.slice(at, tag.start), '  '.repeat(depth));
    const markup = source.slice(tag.start, end);
    const isInSentence = sentence.trim() !== '' && ALSO_WITHIN_TEXT.has(tag.name);
    if (!tag.isDeclaration && (isInSentence || !BLOCKS.has(tag.name))) {
      sentence += markup;
    } else {
      endSentence();
      if (tag.isClosing) depth = Math.max(depth - 1, 0);
      write(markup);
      if (!tag.isClosing && !tag.isEmpty && !tag.isDeclaration && !isKept) depth++;
    }
    at = end;
  }
  sentence += source.slice(at);
  endSentence();
  return lines.join('\n') || source;
}

/** Lines stay lines. Comments stay as they are. */
const withPlainSpaces = (text: string, indent: string): string =>
  text.replaceAll(/<!--[^]*?-->|\s+/g, (found) => {
    if (found.startsWith('<')) return found;
    return found.includes('\n') ? `\n${indent}` : ' ';
  });
