/**
 * Sets up the states of the panel for local models as it stands in the agent editor. Each look
 * pairs canned answers by channel with an `act` that opens the panel and, where needed, presses,
 * types or sends progress events. States that normally pass quickly are held by promises that
 * never settle.
 */
const GIB = 2 ** 30;
const grant = (capability, status) => ({ capability, status, detail: 'Measured.' });

/**
 * Builds a catalogue entry from a short tuple; `more` comes last and can override any field. The
 * memory needed is 1.5 times the size but at least 4: a model of 1.5 GB gets 4, one of 40 GB gets
 * 60. Without a rating it counts as `optimal`.
 */
const model = ([category, name, tag, parameterSize, gigabytes, rating], more = {}) => ({
  name,
  tag,
  description: `${name} answers questions and follows instructions on an ordinary machine.`,
  sizeBytes: gigabytes * GIB,
  parameterSize,
  minRamGb: Math.max(4, Math.round(gigabytes * 1.5)),
  category,
  isInstalled: false,
  isDefault: tag === 'gemma2:2b',
  compatibilityRating: rating ?? 'optimal',
  ...more,
});

/**
 * The generated chat models bring the `general` category to 14 entries, against one or so in the
 * others, so that a long group can be seen beside short ones.
 */
const MODELS = [
  model(['lightweight', 'Gemma 2 (2B)', 'gemma2:2b', '2B', 1.5]),
  model(['general', 'Qwen 3 (30B MoE)', 'qwen3:30b', '30B-A3B', 17.7, 'moderate']),
  model(['general', 'Llama 3.3 (70B)', 'llama3.3:70b', '70B', 40, 'exceeds_ram']),
  ...Array.from({ length: 12 }, (_, index) =>
    model(['general', `Chat model ${index + 1}`, `chat:${index + 1}b`, `${index + 1}B`, index + 1]),
  ),
  model(['coder', 'Qwen 2.5 Coder (7B)', 'qwen2.5-coder:7b', '7B', 4.4]),
  model(['reasoning', 'Phi 4', 'phi4', '14B', 8.5]),
  model(['vision', 'LLaVA (7B)', 'llava:7b', '7B', 4.4]),
  model(['embedding', 'Nomic Embed Text', 'nomic-embed-text', '137M', 0.26]),
];

/**
 * Has one capability of each status, so a single model shows all three.
 */
const measured = {
  isInstalled: true,
  capabilityProfile: {
    recommendation: 'Verified for Chat.',
    capabilities: [
      grant('general', 'verified'),
      grant('coding', 'failed'),
      grant('reasoning', 'declared'),
    ],
  },
};
/**
 * Four models become installed, but only `qwen3:30b` gets a capability profile, so measured and
 * unmeasured ones stand side by side.
 */
const withInstalled = MODELS.map((each) => {
  if (each.tag === 'qwen3:30b') return { ...each, ...measured };
  return ['phi4', 'nomic-embed-text', 'qwen2.5-coder:7b'].includes(each.tag)
    ? { ...each, isInstalled: true }
    : each;
});

const health = (answer) => ({ 'ollama:checkHealth': () => answer });
/**
 * A runtime that answers. Pulling, deleting and installing never finish, which keeps the panel
 * busy for as long as it is viewed. `more` is spread last and can replace any of these answers, as
 * the `loading` look does with the catalogue.
 */
const running = (models, more = {}) => ({
  ...health({ reachable: true, isLocalTarget: true }),
  'ollama:getCatalog': () => ({
    models,
    systemRamGb: 32,
    vramGb: null,
    targetBaseUrl: 'http://localhost:11434',
    runtimeVersion: '0.12.0',
  }),
  'ollama:pullModel': () => new Promise(() => {}),
  'ollama:deleteModel': () => new Promise(() => {}),
  'ollama:installRuntime': () => new Promise(() => {}),
  ...more,
});
const forever = () => new Promise(() => {});

/**
 * The panel exists only after an agent has been added and the local kind chosen; the short wait
 * gives it time to appear before further steps.
 */
const open = async (page) => {
  await page.getByRole('button', { name: 'Add agent' }).first().click();
  await page.getByText('Local Agent (Ollama)').click();
  await page.waitForTimeout(300);
};
/**
 * Makes an `act` that opens the panel itself, so it must not follow another `open`. A name given
 * as a string also matches parts of longer names, hence the first match.
 */
const press = (name) => async (page) => {
  await open(page);
  await page.getByRole('button', { name }).first().click();
};
const search = (text) => async (page) => {
  await open(page);
  await page.getByRole('textbox', { name: 'Search local models' }).fill(text);
};

/** The panel stands in the editor of a local agent. */
export const address = '/agents';

export const looks = {
  checking: { answers: { 'ollama:checkHealth': forever }, act: open },
  missing: { answers: health({ reachable: false, isLocalTarget: true }), act: open },
  remote: { answers: health({ reachable: false, isLocalTarget: false }), act: open },
  installing: {
    answers: { ...running([]), ...health({ reachable: false, isLocalTarget: true }) },
    // In the answers `health` is spread after `running`, so the runtime counts as missing and the
    // install button is there. The event comes after the click, when there is an installation to
    // report on.
    async act(page, tell) {
      await press('Auto-install local Ollama')(page);
      await tell('event:ollama-runtime-progress', {
        status: 'downloading',
        percent: 37,
        message: 'Downloading the official Ollama runtime — 407 MB of 1100 MB',
      });
    },
  },
  failed: {
    answers: {
      ...health({ reachable: false, isLocalTarget: true }),
      'ollama:installRuntime'() {
        // A message with a blank line and an indented command, to show how the panel lays out more
        // than a sentence.
        throw new Error(
          'Installing Ollama on Linux needs administrator rights, and this session offers no way to ask for them. Run this in a terminal instead, then press "Check again":\n\n  curl -fsSL https://ollama.com/install.sh | sh',
        );
      },
    },
    act: press('Auto-install local Ollama'),
  },
  loading: { answers: running([], { 'ollama:getCatalog': forever }), act: open },
  catalogue: { answers: running(MODELS), act: open },
  installed: { answers: running(withInstalled), act: open },
  pulling: {
    answers: running(withInstalled),
    // The tag in the event has to be that of the model just pressed, since progress of other tags
    // is not shown for it.
    async act(page, tell) {
      await press('Install Gemma 2 (2B)')(page);
      const status = 'pulling 7462734796d6';
      await tell('event:ollama-pull-progress', { tag: 'gemma2:2b', status, percent: 62 });
      await page.getByText(status).scrollIntoViewIfNeeded();
    },
  },
  measuring: {
    answers: running(withInstalled),
    async act(page, tell) {
      await open(page);
      // The queue writes `phi4:latest` where the catalogue has `phi4`; both mean the same model.
      // One model is running and one waiting.
      const queue = { running: 'qwen3:30b', pending: ['phi4:latest'] };
      await tell('event:ollama-qualification-queue', queue);
    },
  },
  'too-large': { answers: running(MODELS), act: press('Install Llama 3.3 (70B)') },
  custom: {
    answers: running(withInstalled, { 'ollama:estimateCustomTag': () => ({}) }),
    // The estimate carries no rating, so the pull starts without a question. The pause lets it
    // begin before its progress is told, and a null percentage shows the status without a figure.
    async act(page, tell) {
      await open(page);
      const field = page.getByRole('textbox', { name: 'Install a custom Ollama tag' });
      await field.fill('team/own-model:q4');
      await field.press('Enter');
      await page.waitForTimeout(100);
      const progress = { tag: 'team/own-model:q4', status: 'pulling manifest', percent: null };
      await tell('event:ollama-pull-progress', progress);
      await page.getByText('pulling manifest').scrollIntoViewIfNeeded();
    },
  },
  unknown: { answers: running(MODELS), act: search('smollm2:135m') },
  nothing: { answers: running(MODELS), act: search('no such model') },
};
