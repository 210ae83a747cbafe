/**
 * Describes the states in which the workspace editor is to be looked at: an address, canned
 * answers by channel name, and for most states an act that drives the page there. The sample files
 * come first, then the answers built from them, then the looks. All looks share the same answers,
 * so a change to FILES or ORDERS shows in several of them. ORDERS is a template literal, which is
 * why the backslash in its last pattern is doubled.
 */
const ORDERS = `import { formatMoney, type Currency } from './money';

/** An order as the shop keeps it. */
export interface Order {
  readonly id: string;
  readonly lines: readonly OrderLine[];
  readonly currency: Currency;
}

const TAX = 0.19;

/** What the customer has to pay, tax included. */
export function totalOf(order: Order): string {
  const net = order.lines.reduce((sum, { price, count }) => sum + price * count, 0);
  // Half a cent more is a cent.
  return formatMoney(Math.round(net * (1 + TAX)), order.currency);
}

export const isOpen = (order: Order): boolean => /^open-\\d+$/.test(order.id);
`;
const README = `# Shop

![Build](https://badges.example/shop.svg)

Sells **things** to people, with \`orders\` and *baskets*.

## Start

\`\`\`ts
const basket = new Basket().add({ name: 'Tea', price: 4 });
\`\`\`

- [ ] Prices in dollars
- [x] Prices in euros
`;
/**
 * Replaces the tax line with a conflict of two rates, so the rest of the file stays ordinary code.
 * The replaced string must match the line in ORDERS exactly, or the text would have no conflict.
 */
const CONFLICT = ORDERS.replace(
  'const TAX = 0.19;',
  '<<<<<<< HEAD\nconst TAX = 0.07;\n=======\nconst TAX = 0.21;\n>>>>>>> other',
);
const LARGE = Array.from({ length: 4000 }, (_, index) => `export const value${index} = ${index};`);

/**
 * Describes an editable UTF-8 text file by default; extra comes last and so overrides any field,
 * as the zip does with its size and kind.
 */
const text = (content, extra = {}) => ({
  content,
  size: content.length,
  kind: 'text',
  mime: 'text/plain',
  truncated: false,
  editable: true,
  encoding: 'utf-8',
  ...extra,
});
const FILES = {
  'README.md': text(README, { kind: 'markdown', mime: 'text/markdown' }),
  'conflict.ts': text(CONFLICT),
  'large.ts': text(LARGE.join('\n'), { truncated: true, editable: false }),
  'orders.ts': text(ORDERS),
  'shop.zip': text('', {
    kind: 'binary',
    mime: 'application/zip',
    size: 48_213_000,
    encoding: null,
    editable: false,
  }),
  'a-file-with-quite-a-long-name-that-never-fits.json': text('{ "name": "shop" }'),
};
/**
 * Compares lines by position only and never reports a deleted one. After a line that the original
 * lacks, the following lines are shifted and count as added unless the same text happens to stand
 * at that index.
 */
const lines = (original, modified) =>
  modified.split('\n').map((content, index) => ({
    type: original.split('\n')[index] === content ? 'normal' : 'added',
    content,
    modifiedLineNum: index + 1,
  }));
/**
 * The older version lacks the comment line and has another tax rate, so the diff has a change near
 * the top and one further down.
 */
const BEFORE = ORDERS.replace('  // Half a cent more is a cent.\n', '').replace('0.19', '0.16');

/**
 * The answers hold no state: whatever a look types or clicks, a later call gets the same data
 * again.
 */
const answers = {
  'task:get': ({ id }) => ({
    id,
    name: 'Shop',
    status: 'COMPLETED',
    workspaceRoot: '/home/ada/shop',
  }),
  'task:tree': () => ({
    nodes: Object.keys(FILES).map((path) => ({ name: path, path, type: 'file' })),
    truncated: false,
  }),
  'task:readFile': ({ path }) => ({ path, ...FILES[path] }),
  'task:vibeHistory': () => [],
  'task:vibeMemory': () => [],
  'git:repositories': () => [{ path: '', name: 'shop' }],
  'git:status': () => ({
    hasGit: true,
    changes: [{ path: 'orders.ts', status: 'modified', workingDirCode: 'M', indexCode: ' ' }],
    staged: [],
  }),
  'git:branches': () => ({ current: 'main', branches: ['main'] }),
  'git:history': () => ({ commits: [], hasMore: false }),
  'git:diff': () => ({
    originalContent: BEFORE,
    modifiedContent: ORDERS,
    diffLines: lines(BEFORE, ORDERS),
  }),
  'lang:diagnostics': () => [
    { from: 250, to: 258, message: "Cannot find name 'Currency'.", severity: 'error' },
  ],
  'lang:completions': () =>
    ['currency', 'id', 'lines'].map((name) => ({ name, kind: 'property', sortText: '11' })),
};

const open = async (page, name) => {
  await page.locator('qx-ide-file-panel').getByText(name, { exact: true }).click();
  await page.waitForTimeout(900);
};
/**
 * Makes a look that opens one file and then runs act, if there is one. The last wait lets the page
 * settle after either step.
 */
const opened = (name, act) => ({
  answers,
  act: async (page) => {
    await open(page, name);
    await act?.(page);
    await page.waitForTimeout(300);
  },
});

export const address = '/tasks/TK1/workspace';

export const looks = {
  empty: { answers },
  code: opened('orders.ts', async (page) => {
    await page.locator('.cm-line', { hasText: 'Half a cent' }).click();
    // End and Enter open a new line below the comment, where typing "order." can bring up the
    // completions answered above.
    await page.keyboard.press('End');
    await page.keyboard.press('Enter');
    await page.keyboard.type('order.');
    await page.waitForTimeout(500);
  }),
  find: opened('orders.ts', async (page) => {
    await page.locator('.cm-content').click();
    await page.keyboard.press('Control+f');
    await page.keyboard.type('order');
  }),
  conflict: opened('conflict.ts'),
  large: opened('large.ts'),
  binary: opened('shop.zip'),
  markdown: opened('README.md', async (page) => {
    await page.getByText('Split', { exact: true }).click();
    await page.waitForTimeout(800);
  }),
  tabs: {
    answers,
    act: async (page) => {
      // Clicks one file after the other in the order of FILES, so the one with the long name comes
      // last.
      for (const name of Object.keys(FILES)) {
        await page.locator('qx-ide-file-panel').getByText(name, { exact: true }).dblclick();
        await page.waitForTimeout(200);
      }
    },
  },
  changes: {
    answers,
    act: async (page) => {
      const file = page.locator('qx-ide-file-panel').getByText('orders.ts', { exact: true });
      await file.click({ button: 'right' });
      await page.getByText('Open Changes').click();
      await page.waitForTimeout(800);
    },
  },
};
