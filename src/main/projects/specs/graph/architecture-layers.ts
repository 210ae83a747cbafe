import type { GraphSpec } from './graph-spec';

interface Layer {
  readonly name: string;
  readonly words: RegExp;
  /** Stands alone in a title, and may end a word in a text. */
  readonly abbreviation?: string;
}

/** From the ground up. */
const LAYERS: readonly Layer[] = [
  {
    name: 'foundation/shared contract',
    words: /scaffold|foundation|architecture|shared|contract|bootstrap/,
  },
  {
    name: 'data and persistence',
    words: /repository|persistence|migration|database|schema|entity/,
  },
  {
    name: 'service/API',
    words: /service|controller|authentication|authorization|security/,
    abbreviation: 'api',
  },
  {
    name: 'consumer UI',
    words: /frontend|angular|react|vue|component|screen|page/,
    abbreviation: 'ui',
  },
  {
    name: 'integration/deployment',
    words: /deploy|docker|infrastructure|release|end.to.end|integration test/,
  },
];

/** The beginning of a text says what it is about. */
const OPENING = 1200;

/** How far above the ground a spec works. */
export function layerOf(title: string, content: string): number {
  const byTitle = highestLayer(title, String.raw`\b`);
  return byTitle >= 0 ? byTitle : Math.max(0, highestLayer(content.slice(0, OPENING), ''));
}

function highestLayer(given: string, wordStart: string): number {
  const text = given.toLowerCase();
  return LAYERS.findLastIndex(
    ({ words, abbreviation }) =>
      words.test(text) ||
      (abbreviation && new RegExp(String.raw`${wordStart}${abbreviation}\b`).test(text)),
  );
}

/** What each spec builds on in the layer below it: the last one of those before it. */
export function architectureEdges(
  specs: readonly GraphSpec[],
): { from: GraphSpec; to: GraphSpec; reason: string }[] {
  return specs.flatMap((to) => {
    const earlier = specs.filter(
      ({ layer, specOrder }) => layer === to.layer - 1 && specOrder < to.specOrder,
    );
    const last = earlier.at(-1);
    const from = earlier.find(({ specOrder }) => specOrder === last?.specOrder);
    if (!from) return [];
    const [below, own] = [LAYERS[from.layer]?.name, LAYERS[to.layer]?.name];
    return [{ from, to, reason: `${below} work is planned before ${own} work.` }];
  });
}
