/**
 * Holds the set-up instructions for each provider as plain constant data, which the guide dialog
 * displays. A guide is an ordered list of steps, and a step may carry a link or a text to copy.
 * Services that give out keys share the same four steps and are built by one function from their
 * name, description and key page. Guides for local servers and for a gateway are written out,
 * since their steps differ.
 */
export interface ProviderGuideStep {
  readonly title: string;
  readonly description: string;
  /** A page outside of the application. */
  readonly link?: { readonly url: string; readonly text: string };
  /** Text to paste or to run. */
  readonly code?: string;
}

export interface ProviderGuide {
  /**
   * Distinct within the list below.
   */
  readonly id: string;
  /**
   * For hosted services this is also put into the sentences of the steps, so it has to read well
   * in the middle of one.
   */
  readonly name: string;
  readonly description: string;
  /**
   * In the order in which the user carries them out.
   */
  readonly steps: readonly ProviderGuideStep[];
}

/** The steps of a service that gives out keys. */
function hosted(
  id: string,
  name: string,
  description: string,
  keys: { readonly url: string; readonly text: string; readonly note?: string },
): ProviderGuide {
  // Only the first two steps vary with the arguments. The note replaces the standard warning that
  // a key is shown one time: Gemini passes 'You find it there again later.', so its first step
  // reads 'Sign in to Gemini and create an API key. You find it there again later.' The other
  // services leave it out and get the warning.
  return {
    id,
    name,
    description,
    steps: [
      {
        title: 'Create a key',
        description: `Sign in to ${name} and create an API key. ${keys.note ?? 'Copy it at once: it is shown only one time.'}`,
        link: { url: keys.url, text: keys.text },
      },
      {
        title: 'Add the agent',
        description: `Choose "Add agent", then "Remote Agent", and ${name} as the agent provider.`,
      },
      {
        title: 'Paste the key and test',
        description:
          'Orvane keeps the key encrypted on this machine. The test tells which models answer.',
      },
      {
        title: 'Say what the model is for',
        description: 'Classify the model, and save. The agent is ready for work.',
      },
    ],
  };
}

/**
 * The first entry is the one the dialog opens with. The texts quote labels of other screens, such
 * as 'Remote Agent' and 'Local Agent (Ollama)' from the type choice, as literal copies; renaming a
 * card there means changing the guides here too. A new service that gives out keys needs just
 * another call of hosted, while a server with different steps is written out in full.
 */
export const PROVIDER_GUIDES: readonly ProviderGuide[] = [
  hosted('openai', 'OpenAI', 'GPT models. Paid by use.', {
    url: 'https://platform.openai.com/api-keys',
    text: 'Open the API keys page',
  }),
  hosted('anthropic', 'Anthropic', 'Claude models. Paid by use.', {
    url: 'https://console.anthropic.com/settings/keys',
    text: 'Open the API keys page',
  }),
  hosted('gemini', 'Gemini', 'Google’s models. Has a free tier.', {
    url: 'https://aistudio.google.com/apikey',
    text: 'Open Google AI Studio',
    note: 'You find it there again later.',
  }),
  hosted('groq', 'Groq', 'Open models that answer very fast. Has a free tier.', {
    url: 'https://console.groq.com/keys',
    text: 'Open the API keys page',
  }),
  hosted('openrouter', 'OpenRouter', 'Models of many makers with one key.', {
    url: 'https://openrouter.ai/keys',
    text: 'Open the API keys page',
  }),
  {
    id: 'ollama',
    name: 'Ollama',
    description: 'Open models on this machine. Free, private, and works offline.',
    steps: [
      {
        title: 'Install Ollama',
        description: 'Download it for your system and start it.',
        link: { url: 'https://ollama.com/download', text: 'Open the download page' },
      },
      {
        title: 'Get a model',
        description: 'This one answers well with 8 GB of memory.',
        code: 'ollama pull llama3.1',
      },
      {
        title: 'Add the agent',
        description: 'Choose "Add agent", then "Local Agent (Ollama)".',
      },
    ],
  },
  {
    id: 'llama-cpp',
    name: 'llama.cpp server',
    description: 'Runs a model file from Hugging Face on this machine.',
    steps: [
      {
        title: 'Start the server',
        description: 'Replace the name by that of your model file.',
        code: 'llama-server -m model.gguf --port 8080',
      },
      {
        title: 'Add the agent',
        description:
          'Choose "Add agent", then "Other Local Server", and "llama.cpp server" as the agent provider.',
      },
    ],
  },
  {
    id: 'gateway',
    name: 'Company gateway',
    description: 'A server of your organization that speaks the OpenAI protocol.',
    steps: [
      {
        title: 'Ask for address and key',
        description: 'You need the base URL, which often ends in /v1, and a key if one is wanted.',
      },
      {
        title: 'Add the agent',
        description:
          'Choose "Add agent", then "Remote Agent", and "OpenAI-compatible gateway" as the agent provider. Put in the address.',
      },
      {
        title: 'Name a model',
        description:
          'The test tells which models answer. Without a list, ask for the exact name and add it under "Headers & Models".',
      },
    ],
  },
];
