import { itemText, specLines } from './spec-lines';

export interface RequiredSymbol {
  /** Such as "class"; "symbol" when the spec does not say. */
  readonly kind: string;
  readonly name: string;
  readonly source: string;
}

const MAX_SYMBOLS = 100;
const MAX_SOURCE_LENGTH = 200;

const SYMBOL_SECTION = /\b(?:(?:required |exported )?symbols?|public api|api surface)\b/i;
const KIND =
  '(?:[Cc]lass|[Ii]nterface|[Ee]num|[Rr]ecord|[Ff]unction|[Cc]omponent|[Ss]ervice|[Cc]ontroller|[Ee]ntity|[Rr]epository|[Mm]odule)';
const DECLARATION = new RegExp(`\\b(${KIND})\\s+\`([A-Za-z_$][\\w$]{1,100})\``, 'g');
const PROSE = new RegExp(`\\b(${KIND})\\s+([A-Z_$][\\w$]{2,100})(?![\\w$])`, 'g');
const ANY_KIND = new RegExp(`\\b${KIND}\\b`);
const LABELLED = new RegExp(`^(${KIND}|[Mm]ethod|[Tt]ype)\\s*[:-]\\s*(\\S.*)$`);

/** The names that the code of a spec must have: those that it declares, or else those in its prose. */
export function extractRequiredSymbols(content: string): RequiredSymbol[] {
  const declared = declaredSymbols(content);
  const symbols = declared.length > 0 ? declared : proseSymbols(content);
  const byName = new Map<string, RequiredSymbol>();
  for (const symbol of symbols) {
    const key = symbol.name.toLowerCase();
    if (!byName.has(key)) byName.set(key, symbol);
  }
  return [...byName.values()].slice(0, MAX_SYMBOLS);
}

function declaredSymbols(content: string): RequiredSymbol[] {
  const symbols: RequiredSymbol[] = [];
  let isListed = false;
  for (const { text, heading } of specLines(content)) {
    if (heading) {
      isListed = SYMBOL_SECTION.test(heading.title);
      continue;
    }
    const declarations = toSymbols(text.matchAll(DECLARATION));
    symbols.push(...declarations);
    const item = isListed && declarations.length === 0 ? itemText(text) : undefined;
    const symbol = item && listedSymbol(item);
    if (symbol) symbols.push(symbol);
  }
  return symbols;
}

/** Reads an item such as "Service: `CartService` keeps the items". */
function listedSymbol(item: string): RequiredSymbol | undefined {
  const [, label, described] = LABELLED.exec(item) ?? [];
  const [, quoted, bare] =
    /^(?:`([A-Za-z_$][\w$]{0,100})`|([A-Za-z_$][\w$]{0,100}))/.exec(described ?? item) ?? [];
  const name = quoted ?? bare;
  if (!name) return undefined;
  const kind = label ?? ANY_KIND.exec(item)?.[0] ?? 'symbol';
  return { kind: kind.toLowerCase(), name, source: item.slice(0, MAX_SOURCE_LENGTH) };
}

/** In prose only what is written like code counts: a "class Order" may be any word. */
const proseSymbols = (content: string): RequiredSymbol[] =>
  specLines(content)
    .filter(({ heading }) => !heading)
    .flatMap(({ text }) => toSymbols(text.matchAll(PROSE)))
    .filter(({ name }) => /.[A-Z]|[_$]/.test(name));

const toSymbols = (matches: Iterable<RegExpExecArray>): RequiredSymbol[] =>
  Array.from(matches, ([source, kind = '', name = '']) => ({
    kind: kind.toLowerCase(),
    name,
    source: source.slice(0, MAX_SOURCE_LENGTH),
  }));
