/**
 * Some models write down what they think before they answer, drafts of the answer included. Nobody
 * may take those for the answer. A block begins its line; elsewhere somebody only writes about it.
 */
const BLOCK = /<(think|thinking)>(?<=(?:^\s*|\n[ \t]*)<\1>)[^]*?(?:<\/\1>\s*|$)/g;
/** Where the provider has left out the beginning. JSON may hold such a text as data. */
const END_ALONE = /^(?!\s*[{[`])[^]*?<\/think>\s*/;

const BEGINNING = /^\s*<(think|thinking)>/;
const MAY_BEGIN = /^\s*(<[a-z]{0,8})?$/;

export function withoutThoughts(answer: string): string {
  const rest = answer.replace(BLOCK, '');
  return rest.includes('</think>') ? rest.replace(END_ALONE, '') : rest;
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
    const tag = BEGINNING.exec(held)?.[1];
    const end = tag ? held.lastIndexOf(`</${tag}>`) : 0;
    if (end < 0 || (!tag && MAY_BEGIN.test(held))) return tell('');
    const answer = tag ? held.slice(end + tag.length + 3).trimStart() : held;
    held = undefined;
    tell(answer);
  };
}
