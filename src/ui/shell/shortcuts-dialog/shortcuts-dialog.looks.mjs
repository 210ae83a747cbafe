/**
 * Sets up three states of the dialog on the logs page: just opened, filtered by a word that no
 * shortcut contains, and turned to the Trust Center. Fixed answers replace the data, and F1 opens
 * the dialog before any further step.
 */
const provider = (id, providerName, baseUrl) => ({
  id,
  providerName,
  baseUrl,
  hasApiKey: providerName !== 'OLLAMA',
  models: [],
  modelClassifications: {},
});

const answers = {
  'logs:get': () => [],
  'provider:list': () => [
    provider('PV1', 'OLLAMA', 'http://localhost:11434'),
    provider('PV2', 'OPENAI', 'https://api.openai.com/v1'),
    provider('PV3', 'CUSTOM', 'http://192.168.1.5:8080/v1'),
  ],
};

const open = (page) => page.keyboard.press('F1');

export const address = '/logs';

export const looks = {
  shortcuts: { answers, act: open },
  nothing: {
    answers,
    act: async (page) => {
      await open(page);
      await page.getByLabel('Filter shortcuts').fill('zebra');
    },
  },
  trust: {
    answers,
    act: async (page) => {
      await open(page);
      await page.getByRole('tab', { name: 'Trust Center' }).click();
    },
  },
};
