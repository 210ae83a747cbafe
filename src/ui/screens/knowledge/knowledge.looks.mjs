const TITLES = [
  'Employee handbook',
  'Price list 2027',
  'How to answer refund requests from customers who bought through a partner, with all exceptions',
  'release-notes.md',
  'Q3 board report',
  'Onboarding checklist',
  'Lesson: the staging database refuses dates before 1970',
];
const FILES = ['handbook.pdf', 'prices.xlsx', 'refunds.docx', 'release-notes.md', 'board.pptx'];
const STATUSES = ['indexed', 'indexed', 'indexed', 'failed', 'indexed', 'reindex_required'];

const document = (index) => {
  const status = STATUSES[index % STATUSES.length];
  const uri = FILES[index % TITLES.length] ?? null;
  return {
    id: `KD${index}`,
    title: TITLES[index % TITLES.length] + (index < TITLES.length ? '' : ` ${index}`),
    source: uri ? 'file' : index % 2 ? 'manual' : 'lesson',
    uri,
    tags: ['rag', ...(index % 3 ? ['support', 'sales'] : [])],
    chunkCount: 1 + ((index * 37) % 2300),
    createdAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
    updatedAt: '2027-03-04T08:00:00.000Z',
    index: {
      status,
      indexedAt: status === 'failed' ? null : '2027-03-04T08:00:00.000Z',
      indexError:
        status === 'failed'
          ? 'Orvane could not reach the remote embedding Agent. Test its connection, URL, VPN or firewall access, then retry.'
          : null,
      indexEmbeddingModel: 'bge-m3',
      indexEmbeddingProviderId: 'local',
    },
    embeddingSelection: null,
    enhanceWithAi: index % 5 !== 1,
    verbatimPassageLimit: 3,
  };
};
const models = [
  { providerId: 'local', model: 'bge-m3', label: 'bge-m3', providerLabel: 'Local Ollama' },
];
const text = 'Refunds are paid within 14 days.\nWho bought through a partner asks the partner.\n\n';
const list = (length) => ({
  'knowledge:list': () => Array.from({ length }, (_, index) => document(index)),
  'knowledge:embeddingModels': () => models,
  'knowledge:get': () => ({ ...document(0), content: text.repeat(200) }),
  'knowledge:selectFiles': () => ({
    filePaths: ['/home/ada/Documents/Contracts 2027/handbook.pdf', '/home/ada/prices.xlsx'],
  }),
  'knowledge:search': () =>
    [0, 2, 4].map((index) => ({
      documentId: `KD${index}`,
      title: TITLES[index],
      source: 'file',
      content: `[source: ${FILES[index]}, chunk: 4]\n${text.repeat(index + 1)}`,
      score: 0.03,
    })),
  'knowledge:ingestFiles': () => new Promise(() => {}),
});
const full = list(1000);
const add = (page) => page.getByRole('button', { name: 'Add', exact: true }).click();

export const address = '/knowledge';

export const looks = {
  content: {
    answers: full,
    act: (_page, tell) =>
      tell('event:knowledge-index-progress', {
        documentId: 'KD5',
        status: 'indexing',
        chunks: 40,
        totalChunks: 186,
        message: 'Embedding chunk 41 of 186…',
      }),
  },
  empty: { answers: list(0) },
  'no-model': {
    answers: { ...list(0), 'knowledge:embeddingModels': () => [] },
    act: (page) => page.getByRole('button', { name: 'Add a document' }).click(),
  },
  add: { answers: full, act: add },
  saving: {
    answers: full,
    act: async (page) => {
      await add(page);
      await page.getByText('Browse Files').click();
      await page.getByText('Improve answers').click();
      await page.getByRole('button', { name: 'Save' }).click();
    },
  },
  find: {
    answers: full,
    act: async (page) => {
      await page.getByRole('button', { name: 'Find passages' }).click();
      await page.keyboard.type('How long does a refund take?');
      await page.keyboard.press('Enter');
    },
  },
  selected: {
    answers: full,
    act: async (page) => {
      await page.getByLabel('Select Employee').first().click();
      await page.getByLabel('Actions for Price').first().click();
    },
  },
  details: { answers: full, act: (page) => page.getByText('Employee handbook').first().click() },
  edit: {
    answers: full,
    act: async (page) => {
      await page.getByText('Employee handbook').first().click();
      await page.getByRole('button', { name: 'Edit' }).click();
    },
  },
  index: {
    answers: full,
    act: async (page) => {
      await page.getByLabel('Actions for release-notes').first().click();
      await page.getByRole('menuitem', { name: 'Retry indexing' }).click();
    },
  },
};
