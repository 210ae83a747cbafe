/** A text that cannot be evaluated, and why. */
export class ExpressionError extends Error {
  override readonly name = 'ExpressionError';
}

export interface Token {
  readonly type: 'str' | 'num' | 'ident' | 'punct';
  /** Of a text its content, of all others what is written. */
  readonly value: string;
  /** Where it begins in the expression. */
  readonly start: number;
}

/** White space, then in groups: a text, a number, a name, an operator or bracket. */
const TOKEN = new RegExp(
  [
    String.raw`\s+`,
    String.raw`("(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*')`,
    String.raw`((?:\d+(?:\.\d+)?|\.\d+)(?:[eE][+-]?\d+)?)`,
    String.raw`([A-Za-z_$][\w$]*)`,
    String.raw`([=!]==?|[<>]=?|&&|\|\||\?\??|[!()[\].,:+\-*/%])`,
  ].join('|'),
  'y',
);

const ESCAPED = new Map([
  ['n', '\n'],
  ['t', '\t'],
  ['r', '\r'],
]);

export function tokenizeExpression(text: string): Token[] {
  const tokens: Token[] = [];
  let start = 0;
  while (start < text.length) {
    TOKEN.lastIndex = start;
    const match = TOKEN.exec(text);
    if (!match) throw unreadable(text, start);
    const [written, quoted, number, name, symbol] = match;
    if (quoted !== undefined) tokens.push({ type: 'str', value: contentOf(quoted), start });
    else if (number !== undefined) tokens.push({ type: 'num', value: number, start });
    else if (name !== undefined) tokens.push({ type: 'ident', value: name, start });
    else if (symbol !== undefined) tokens.push({ type: 'punct', value: symbol, start });
    start += written.length;
  }
  return tokens;
}

function contentOf(quoted: string): string {
  return quoted
    .slice(1, -1)
    .replace(/\\([^])/g, (_, character: string) => ESCAPED.get(character) ?? character);
}

function unreadable(text: string, position: number): ExpressionError {
  const character = String.fromCodePoint(text.codePointAt(position) ?? 0);
  return new ExpressionError(
    character === '"' || character === "'"
      ? `Unterminated string literal at position ${position}.`
      : `Unexpected character '${character}' at position ${position}.`,
  );
}
