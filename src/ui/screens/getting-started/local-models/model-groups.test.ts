/*
 * Checks the pure functions behind the model list, from searching and grouping to the texts for
 * sizes and missing memory. The catalogues are built by two small helpers, so each case states
 * only the fields that matter to it.
 */
import type { ModelCategory, OllamaCatalogModel } from '#shared/records/local-model';

import { describeShortage } from './model-actions';
import { categoryTabs, filterModels, formatModelSize, groupModels } from './model-groups';

const model = (tag: string, more: Partial<OllamaCatalogModel> = {}): OllamaCatalogModel => ({
  tag,
  name: tag,
  description: '',
  sizeBytes: 0,
  parameterSize: '7B',
  minRamGb: 8,
  category: 'general',
  isDefault: false,
  isInstalled: false,
  compatibilityRating: 'optimal',
  ...more,
});
/**
 * The tag begins with the installed flag, so installed and other models in one catalogue never
 * share a tag.
 */
const models = (count: number, more?: Partial<OllamaCatalogModel>) =>
  Array.from({ length: count }, (_, index) => model(`${more?.isInstalled}:${index}`, more));

// Six models are shown beside the installed ones. With 3 installed and 10 others that makes 9
// visible and 4 hidden; with 6 others nothing is left to hide.
it.each([
  { installed: 3, others: 10, visible: 9, hidden: 4 },
  { installed: 3, others: 6, visible: 9, hidden: 0 },
  { installed: 0, others: 7, visible: 6, hidden: 1 },
])('shows $visible of $installed installed and $others other models', (group) => {
  // The installed models come last here, so they are all visible only if `filterModels` moves them
  // to the front.
  const catalog = [...models(group.others), ...models(group.installed, { isInstalled: true })];
  const found = filterModels(catalog, 'all', '');
  const [short] = groupModels(found, new Set());
  expect([short?.visible.length, short?.hiddenCount]).toEqual([group.visible, group.hidden]);
  expect(short?.visible.filter(({ isInstalled }) => isInstalled)).toHaveLength(group.installed);
  // An expanded group shows everything and hides nothing.
  const [whole] = groupModels(found, new Set<ModelCategory>(['general']));
  expect([whole?.visible.length, whole?.hiddenCount]).toEqual([catalog.length, 0]);
});

it('finds models by what stands on their cards, and by their category', () => {
  const catalog = [model('a'), model('b', { category: 'embedding', parameterSize: '137M' })];
  const find = (text: string) => filterModels(catalog, 'all', text).map(({ tag }) => tag);
  // The first search has spaces and capitals and matches the category's label, not a field of the
  // model. The second matches the size 7B of the first model, but not 137M.
  expect([find(' EMBEDDINGS '), find('7b'), find('none')]).toEqual([['b'], ['a'], []]);
  // Category and text must both match: 7b is found only outside the chosen category.
  expect(filterModels(catalog, 'embedding', '7b')).toEqual([]);
  expect(categoryTabs(catalog).map(({ label, count }) => [label, count])).toEqual([
    ['All Models', 2],
    ['Chat', 1],
    ['Embeddings', 1],
  ]);
});

// Units are powers of 1024, so 274,000,000 bytes are 261 MB.
it.each([
  [0, '0 GB'],
  [274_000_000, '261 MB'],
  [1024 ** 3, '1.0 GB'],
  [4_700_000_000, '4.4 GB'],
])('writes %i bytes as %s', (bytes, text) => {
  expect(formatModelSize(bytes)).toBe(text);
});

// Each expected text runs on into the next sentence, which pins down where the description of the
// memory ends.
it.each([
  [{ systemRamGb: 16, vramGb: 8 }, '16 GB of RAM and about 8 GB of GPU VRAM (24 GB combined). It'],
  [{ systemRamGb: 16, vramGb: null }, 'but this machine has about 16 GB total. It'],
  [{}, 'to run, which likely exceeds what this machine has available. It'],
])('says what a machine with %j lacks', (memory, text) => {
  expect(describeShortage(48, memory)).toContain(text);
});
