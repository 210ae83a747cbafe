import { findJsonEnds } from '#shared/templates/documents/json-document';

/**
 * Some models write down what they think before they answer, drafts of the answer included. Nobody
 * may take those for the answer. A block begins its line; elsewhere somebody only writes about it.
 */
const MARKS = [
  ['<think>', '</think>'],
  ['<thinking>', '</thinking>'],
  ['<seed:think>', '</seed:think>'],
  ['[THINK]', '[/THINK]'],
  ['◁think▷', '◁/think▷'],
] as const;

const BLOCK = new RegExp(
  MARKS.map((marks) => marks.map(RegExp.escape))
    .map(([begin, end]) => `${begin}(?<=(?:^\\s*|\\n[ \\t]*)${begin})[^]*?(?:${end}\\s*|$)`)
    .join('|'),
  'g',
);
/** Some providers leave out the beginning, and the thoughts come without one. */
const END_ALONE = '</think>';

const MAY_BEGIN = /^\s*([<[◁][a-zA-Z:]{0,10})?$/;

export function withoutThoughts(answer: string): string {
  const rest = answer.replace(BLOCK, '');
  if (!rest.includes(END_ALONE)) return rest;
  const end = rest.indexOf(END_ALONE, endOfData(rest));
  return end === -1 ? rest : rest.slice(end + END_ALONE.length).trimStart();
}

/** JSON and code may hold such a mark as data. What comes behind a whole JSON text is none. */
function endOfData(text: string): number {
  const start = text.search(/\S/);
  const first = text[start] ?? '';
  if (!'{[`'.includes(first)) return 0;
  const ends = new Map<number, number | undefined>();
  if (first !== '`') findJsonEnds(text, start, ends);
  return ends.get(start) ?? text.length;
}

/**
 * The same for an answer that arrives in pieces. While the model thinks, the listener gets empty
 * ones, as signs of life.
 */
export function skipThoughts(tell: (piece: string) => void): (piece: string) => void {
  let held: string | undefined = '';
  return (piece) => {
    if (held === undefined) return tell(piece);
    held += piece;
    const begun = held.trimStart();
    const mark = MARKS.find(([begin]) => begun.startsWith(begin))?.[1];
    const end = mark ? held.lastIndexOf(mark) : 0;
    if (end < 0 || (!mark && MAY_BEGIN.test(held))) return tell('');
    const answer = mark ? held.slice(end + mark.length).trimStart() : held;
    held = undefined;
    tell(answer);
  };
}
