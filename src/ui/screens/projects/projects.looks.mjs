/**
 * Supplies made-up projects and states for showing the project list in several looks: full, short,
 * as a table, empty and failed. Records are derived from an index alone, so the same look gets the
 * same data each time. Names and states are taken in turn from two lists of different length,
 * which pairs each name with changing states. The names include very long ones, an empty
 * description and Arabic text, to try out the layout.
 */
const PROJECTS = [
  [
    'Bookstore API',
    'A REST API for a bookstore with sign-in, a catalogue and orders, and a page for the people who pack them.',
  ],
  ['CSV to PDF', 'Turns lists of any length into reports that can be printed.'],
  ['Field notes', 'Notes with photos and places, which work without a connection.'],
  [
    'Warehouse dashboard for the three northern sites and everything that they send to each other',
    'Shows what is where, what is on its way, and what will run out before the next delivery arrives, for each site and for all of them together.',
  ],
  ['Invoice archive', ''],
  ['Timetable', 'Plans lessons so that nobody is in two rooms at once.'],
  ['متجر الكتب', 'واجهة لمتجر كتب.'],
  ['Recipe box', 'Keeps recipes and writes shopping lists.'],
];

/** What the main process says of a project: status, label, detail, action and its label, counts. */
const STATES = [
  ['building', 'Building 7 of 12', 'Building “Orders”.', 'pause', 'Pause', 6, 12, 0, 'Orders'],
  [
    'waiting',
    'Waiting for your answer',
    'The agent asked a question. Answer it to continue.',
    'pause',
    'Pause',
    3,
    8,
    0,
    'Page breaks in long tables',
  ],
  [
    'needs_attention',
    '2 failed · 9 / 14 built',
    'Sync, Map tiles failed. Work that succeeded is kept.',
    'retry',
    'Retry 2 failed specs',
    9,
    14,
    2,
  ],
  [
    'paused',
    'Paused · 31 / 200 built',
    'Files changed since the last checkpoint. Choose which files to keep before resuming.',
    'resume',
    'Review and resume',
    31,
    200,
    0,
  ],
  [
    'verifying',
    'Running final checks',
    'Every spec is built. Checking that the whole project builds and its tests pass, and repairing what fails.',
    'pause',
    'Pause',
    5,
    5,
    0,
  ],
  [
    'ready',
    '9 specs ready',
    'Specs are written and nothing is built yet.',
    'start',
    'Start build',
    0,
    9,
    0,
  ],
  ['completed', 'Built', 'Every spec is built and all 3 final checks pass.', null, null, 11, 11, 0],
  [
    'no_specs',
    'No specs yet',
    'Add a spec in the specs folder, or plan the project with AI.',
    null,
    null,
    0,
    0,
    0,
  ],
  [
    'changed',
    '2 changed',
    '2 specs were edited after being built.',
    'rebuild_changed',
    'Rebuild 2 changed specs',
    4,
    6,
    0,
  ],
];

/**
 * The names repeat after 8, and later rounds add the index: project 8 is “Bookstore API 8”. The
 * folder is made from the bare name, so it is the same as that of project 0.
 */
const project = (index) => {
  const [name, description] = PROJECTS[index % PROJECTS.length];
  // The same id is the key in 'project:states', which is how a state finds its project.
  return {
    id: `p${index}`,
    name: name + (index < PROJECTS.length ? '' : ` ${index}`),
    description,
    status: index === 0 ? 'running' : 'draft',
    workspaceRoot: `/home/ada/projects/${name.toLowerCase().replaceAll(' ', '-')}`,
    parentProjectId: null,
    aiRules: [],
    updatedAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
  };
};
/**
 * Starts over after 9 states, so project 8 is 'changed' and project 9 is 'building' again.
 */
const state = (index) => {
  const [status, label, detail, action, actionLabel, built, total, failed, currentSpec] =
    STATES[index % STATES.length];
  // Pending is what is neither built nor failed: 14 specs with 9 built and 2 failed leave 3.
  const counts = { built, total, failed, changed: 0, pending: total - built - failed };
  // Rows without a ninth entry have no current spec, and undefined becomes null.
  const next = { action, actionLabel, currentSpec: currentSpec ?? null, verification: null };
  return { status, label, detail, reason: null, ...counts, ...next, specs: [] };
};
const agents = () => [
  {
    id: 'a',
    providerName: 'OLLAMA',
    model: 'coder',
    models: ['coder'],
    modelClassifications: { coder: ['coding'] },
    active: true,
    hasApiKey: true,
  },
];
/**
 * Builds the answers by channel name, each as a function. A length of 0 gives an empty list and an
 * empty object of states.
 */
const list = (length) => {
  const indexes = Array.from({ length }, (_, index) => index);
  return {
    'provider:list': agents,
    'project:list': () => indexes.map(project),
    'project:states': () => Object.fromEntries(indexes.map((index) => [`p${index}`, state(index)])),
  };
};

export const address = '/projects';

/**
 * A look consists of its answers and, where the page must be used first, an act that runs on it.
 */
export const looks = {
  content: { answers: list(300) },
  few: { answers: list(2) },
  table: {
    answers: list(300),
    // The name is matched exactly because a looser match would also find buttons that merely
    // contain “table”, such as one naming “Timetable”. Among 300 projects “CSV to PDF 9” and
    // others fit the label too, so the first is taken.
    act: async (page) => {
      await page.getByRole('button', { name: 'Table', exact: true }).click();
      await page.getByLabel('Select CSV to PDF').first().click();
    },
  },
  empty: { answers: list(0) },
  failed: {
    answers: {
      'project:list': () => {
        // Throws in place of an answer, to show the list when it cannot be loaded.
        throw new Error('The database is busy. Try again in a moment.');
      },
    },
  },
};
