// What stands around the editor: explorer, search, source control, palette, terminals and questions.

const dir = (path) => ({ name: path.split('/').at(-1), path, type: 'dir' });
const file = (path) => ({ name: path.split('/').at(-1), path, type: 'file' });
/**
 * The codes follow Git's short status: a question mark in the working-tree column for an untracked
 * file, and a blank index column.
 */
const change = (path, status = 'modified') => ({
  path,
  status,
  workingDirCode: status === 'untracked' ? '?' : 'M',
  indexCode: ' ',
});

/**
 * Keyed by folder path, with the root under the empty string. A folder without a key of its own,
 * such as docs, opens empty, because the answer for its children falls back to an empty list.
 */
const FOLDERS = {
  '': [
    ...['api', 'assets', 'docs', 'src', 'web'].map(dir),
    ...['.gitignore', 'index.html', 'logo.png', 'package.json', 'README.md'].map(file),
  ],
  src: [
    dir('src/orders'),
    file('src/a-file-with-quite-a-long-name-that-never-fits.service.test.ts'),
    file('src/main.ts'),
    file('src/theme.css'),
  ],
  'src/orders': ['cart.ts', 'discounts.ts', 'receipt.ts'].map((name) => file(`src/orders/${name}`)),
};
const many = Array.from({ length: 1000 }, (_, index) => file(`part-${index}.ts`));
/**
 * Three paths times three line numbers give nine hits, grouped by file.
 */
const hits = ['src/orders/cart.ts', 'src/orders/discounts.ts', 'docs/prices.md'].flatMap((path) =>
  [3, 14, 159].map((line) => {
    // Four spaces, "const" and another space fill columns 0 to 9, so "total" stands at 10 to 14
    // and the match ends before 15. Changing the text before it means moving the match too. The
    // line number doubles as the start value of the sum, which tells the hits of a file apart.
    const content = `    const total = lines.reduce((sum, { price, count }) => sum + price * count, ${line});`;
    return { path, line, content, matches: [{ start: 10, end: 15 }] };
  }),
);
/**
 * Newest first, an hour apart. From index 14 on the hour is negative, and Date.UTC rolls it back:
 * 13 - 14 = -1 becomes 23:00 of the day before. The index at the front keeps the padded
 * 40-character hashes distinct, and every second message has a body below its subject.
 */
const commits = Array.from({ length: 20 }, (_, index) => ({
  hash: `${index}9f3e26d1c0ffee`.padEnd(40, '0'),
  date: new Date(Date.UTC(2027, 2, 5, 13 - index)).toISOString(),
  message: ['Round prices once, at the end', 'Take discounts off before tax\n\nAs agreed.'][
    index % 2
  ],
  author_name: ['Ada Lovelace', 'Wilhelmina Featherstonehaugh-Cholmondeley'][index % 2],
}));

/**
 * Answers by channel name. The variants below spread this object first and then name the channels
 * they replace, so their own entries win. The file index is flattened from FOLDERS, where an empty
 * array drops each folder.
 */
const common = {
  'task:get': () => ({ id: 'TK1', status: 'COMPLETED', workspaceRoot: '/home/ada/shop' }),
  'task:tree': () => ({ nodes: FOLDERS[''], truncated: false }),
  'task:treeChildren': ({ path }) => ({ nodes: FOLDERS[path] ?? [], truncated: false }),
  'task:fileIndex': () => ({
    files: Object.values(FOLDERS)
      .flat()
      .flatMap(({ path, type }) => (type === 'file' ? path : [])),
    truncated: false,
  }),
  'task:search': () => hits,
  'task:vibeHistory': () => [],
  'task:vibeMemory': () => [],
  'git:repositories': () => [
    { path: '', name: 'shop' },
    { path: 'api', name: 'api' },
    { path: 'web', name: 'web' },
  ],
  'git:status': () => ({
    hasGit: true,
    changes: [
      change('src/orders/cart.ts'),
      change('README.md', 'deleted'),
      change('src/orders/receipt.ts', 'untracked'),
    ],
    staged: [change('src/orders/discounts.ts', 'added')],
  }),
  'git:branches': () => ({ current: 'main', branches: ['main', 'discounts-before-tax'] }),
  'git:history': () => ({ commits, hasMore: true }),
};
const noFiles = { ...common, 'task:tree': () => ({ nodes: [], truncated: false }) };
const noGit = {
  ...common,
  'git:repositories': () => [{ path: '', name: 'shop' }],
  'git:status': () => ({ hasGit: false, changes: [], staged: [] }),
};
/**
 * Without pty the tab has lines and a command line instead of a screen of its own.
 */
const plainShell = {
  ...common,
  'terminal:create': () => ({ terminalId: 'TR1', cwd: '/home/ada/shop', shell: '/bin/sh' }),
};
const screenShell = {
  ...common,
  'terminal:create': () => ({
    terminalId: 'TR1',
    cwd: '/home/ada/shop',
    shell: '/bin/bash',
    pty: true,
  }),
};

const entry = (page, name) => page.locator('[role=treeitem]').getByText(name, { exact: true });
/**
 * The order matters: orders is a child of src and can be clicked only once src has unfolded.
 */
const openFolders = async (page) => {
  await entry(page, 'src').click();
  await entry(page, 'orders').click();
  await page.waitForTimeout(200);
};
/**
 * Both ids must match what the answers above give, TK1 for the task and TR1 for the shell, for the
 * output to belong to the open terminal.
 */
const write = (tell, data) =>
  tell('event:terminal-output', { taskId: 'TK1', terminalId: 'TR1', data, stream: 'stdout' });

export const address = '/tasks/TK1/workspace';

/**
 * Each look pairs the answers with an optional act that brings the page into the wanted state. One
 * without an act is the workspace as it first appears.
 */
export const looks = {
  files: { answers: common, act: openFolders },
  thousand: {
    answers: { ...common, 'task:tree': () => ({ nodes: many, truncated: true }) },
  },
  'no-files': { answers: noFiles },
  menu: {
    answers: common,
    act: async (page) => {
      await openFolders(page);
      await entry(page, 'cart.ts').click({ button: 'right' });
    },
  },
  create: {
    answers: common,
    act: async (page) => {
      await entry(page, 'src').click();
      await page.getByLabel('New File', { exact: true }).click();
      // No Enter follows, so the name stays in the field as it is being typed.
      await page.keyboard.type('tax.css');
    },
  },
  rename: {
    answers: common,
    act: async (page) => {
      await entry(page, 'logo.png').click();
      await page.keyboard.press('F2');
    },
  },
  search: {
    answers: common,
    act: async (page) => {
      await page.keyboard.press('Control+Shift+F');
      // The typing goes to whatever has the focus, so the search field has to be there first.
      await page.waitForTimeout(100);
      await page.keyboard.type('total');
      await page.getByLabel('Files to include / exclude').click();
      await page.waitForTimeout(400);
    },
  },
  git: { answers: common, act: (page) => page.keyboard.press('Control+Shift+G') },
  'no-git': { answers: noGit, act: (page) => page.keyboard.press('Control+Shift+G') },
  palette: {
    answers: common,
    act: async (page) => {
      await page.keyboard.press('Control+p');
      await page.waitForTimeout(200);
      await page.keyboard.type('or');
    },
  },
  commands: { answers: common, act: (page) => page.keyboard.press('Control+Shift+P') },
  terminal: {
    answers: screenShell,
    act: async (page, tell) => {
      await page.keyboard.press('Control+`');
      await page.waitForTimeout(600);
      await page.getByLabel('New terminal').click();
      // Both tabs are titled after /bin/bash, "bash" and "bash 2", and the text filter finds
      // either one; first() goes back to the earlier tab.
      await page.getByRole('tab').filter({ hasText: 'bash' }).first().click();
      // The escape codes colour the name green and the folder blue, and 0 resets them. A terminal
      // screen needs the carriage return as well, since a line feed alone moves down without going
      // back to the left edge.
      await write(tell, '\x1b[32mada\x1b[0m:\x1b[34m~/shop\x1b[0m$ npm test\r\n');
      await write(tell, '\x1b[33m2 warnings\x1b[0m, \x1b[1;32m48 passed\x1b[0m\r\n');
      // An exit code of 0 is not null, so exitMessage words this as "Terminal exited with code 0."
      await tell('event:terminal-exit', {
        taskId: 'TK1',
        terminalId: 'TR1',
        code: 0,
        signal: null,
      });
    },
  },
  'plain-terminal': {
    answers: plainShell,
    act: async (page, tell) => {
      await page.keyboard.press('Control+`');
      await page.waitForTimeout(600);
      await write(tell, 'README.md\nsrc\n');
    },
  },
};
