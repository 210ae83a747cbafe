/**
 * Sample states of the support screen, for looking at it with made-up data. The answers object
 * maps IPC channels to functions that return a fixed reply, and the looks reuse it, replace parts
 * of it or leave it empty. Some looks also have an act, which clicks through the page to reach a
 * dialog.
 */
const person = {
  signedIn: true,
  email: 'ada@example.org',
  displayName: 'Ada Lovelace',
  avatarUrl: null,
  problem: null,
};

const titles = [
  'Exporting a dashboard does nothing',
  'The night build of the project “Invoices” stops at the second step whenever the report has more than a thousand rows, but only on Mondays',
  'Let me schedule an export',
  'Größe der Schrift in Tabellen',
];
const statuses = ['WAITING_ON_USER', 'OPEN', 'IN_PROGRESS', 'RESOLVED', 'REJECTED', 'CLOSED'];
const url = 'https://files.example.org/9f1c2d3e-1111-2222-3333-444455556666_';

/**
 * Builds a varied row from its index by wrapping around the lists above. Index 0 has an id
 * starting with 8d3f01ac and index 1 with 8d3f209b; index 5 takes the second title, is closed and
 * is the one with a score.
 */
const ticket = (index) => ({
  id: `${(0x8d3f01ac + index * 7919).toString(16)}-7b1e-4a55-9d0c-1234567890ab`,
  title: titles[index % titles.length],
  status: statuses[index % statuses.length],
  category: ['BUG', 'FEATURE_REQUEST', 'IMPROVEMENT'][index % 3],
  score: index === 5 ? 4 : null,
  screenshots: [`${url}screen%20of%20today.png`, `${url}orvane.log`],
});

/**
 * Odd indexes come from staff. The minutes may pass 59, as Date.UTC carries them over: index 2
 * gives minute 64, which is 10:04.
 */
const message = (index) => ({
  id: String(index),
  content: [
    'It happens each time I press Export.\nNothing is written, and nothing is said.',
    'Thank you, we can see it here too. A fix is on its way with the next version.',
  ][index % 2],
  createdAt: new Date(Date.UTC(2026, 11, 28, 9, 30 + index * 17)).toISOString(),
  fromStaff: index % 2 === 1,
  authorName: index === 1 ? 'Grace' : null,
});

/**
 * The ticket list ignores the page asked for: the same ten rows come back, with totals for 1034
 * tickets, which make 104 pages.
 */
const answers = {
  'session:status': () => person,
  'support:getProductReview': () => null,
  'support:listTickets': () => ({
    items: Array.from({ length: 10 }, (_, index) => ticket(index)),
    page: 0,
    size: 10,
    totalItems: 1034,
    totalPages: 104,
  }),
  'support:listMessages': () => [0, 1, 2].map(message),
  'support:getRating': () => null,
  'support:pickAttachments': () => ({
    files: [
      { path: '/a', name: 'screen.png', size: 214_000, mimeType: 'image/png' },
      {
        path: '/b',
        name: 'everything-that-was-said-on-the-second-of-january.log',
        size: 20_971_520,
        mimeType: 'text/plain',
      },
    ],
    rejected: ['setup.exe is not a supported file type.'],
  }),
};
const none = { items: [], page: 0, size: 10, totalItems: 0, totalPages: 0 };

export const address = '/support';

export const looks = {
  full: { answers },
  empty: {
    answers: {
      ...answers,
      'support:listTickets': () => none,
      'support:getProductReview': () => ({ score: 4, comment: 'Calm, and quick.' }),
    },
  },
  failed: {
    answers: {
      ...answers,
      'support:listTickets': () => {
        throw new Error('Managed relay did not respond within 8 seconds.');
      },
    },
  },
  guest: { answers: {} },
  new: {
    answers,
    // The dialog has to be open before files can be added; the canned reply then brings two files
    // and one refusal.
    act: async (page) => {
      await page.getByText('New ticket').click();
      await page.getByText('Add files').click();
    },
  },
  ticket: { answers, act: (page) => page.getByText('Exporting a dashboard').first().click() },
  finished: { answers, act: (page) => page.getByText('Größe').first().click() },
};
