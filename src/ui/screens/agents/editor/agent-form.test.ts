/*
 * Checks the functions that carry an agent between its stored record and the editor's form. One
 * fixture record becomes a form, single fields are changed, and the outcome is compared with the
 * expected messages, saved fields or agent type. The last test holds the provider presets to the
 * lookup that recognises them. Nothing is rendered or stored.
 */
import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import { ProviderPresets, presetOf } from '#shared/ai/provider-presets';

import { agentRecord } from '../agents.fixture';
import { type AgentForm, blankForm, formOf, problemsOf, recordOf, typeOf } from './agent-form';

/**
 * The changes are spread last and shallowly, so a case that passes modelClassifications replaces
 * the whole map of the fixture, not one entry in it.
 */
const form = (changes: Partial<AgentForm> = {}): AgentForm => ({
  ...formOf(agentRecord(), DEFAULT_AGENT_POLICY),
  ...changes,
});

// Each row is a name, a form and the full set of problems. An empty object means that the agent
// can be saved.
it.each<[string, AgentForm, object]>([
  ['a valid agent', form(), {}],
  [
    'a new agent that nobody touched',
    blankForm(DEFAULT_AGENT_POLICY),
    {
      modelClassification: 'Classify every model before saving. Still required: llama3.1.',
    },
  ],
  [
    'neither address nor model',
    form({ baseUrl: ' ', models: [] }),
    {
      baseUrl: 'Enter the provider base URL.',
      modelClassification: 'Add at least one model and classify it before saving this Agent.',
    },
  ],
  ['a name that says what the model is', form({ models: ['nomic-embed-text'] }), {}],
  [
    'embeddings over a protocol that has none',
    form({ apiProtocol: 'ANTHROPIC', modelClassifications: { 'gpt-4o-mini': ['embedding'] } }),
    { modelClassification: 'Embedding models require the OpenAI Compatible protocol.' },
  ],
  [
    'an endpoint that is not described',
    form({ apiProtocol: 'CUSTOM_JSON', customRequestTemplate: '', customResponseTextPath: '' }),
    { customProtocol: expect.stringMatching(/^Add a request body template\. Add the path/) },
  ],
])('says what keeps the agent from being saved: %s', (_, agent, problems) => {
  // toEqual fails on an extra message too. The type is 'remote' because a 'local' agent may leave
  // its address blank.
  expect(problemsOf(agent, 'remote')).toEqual(problems);
});

it.each(['local', 'remote'] as const)('lets a %s Ollama make embeddings', (type) => {
  const ollama = form({
    apiProtocol: 'OLLAMA_NATIVE',
    modelClassifications: { 'gpt-4o-mini': ['embedding'] },
  });
  expect(problemsOf(ollama, type)).toEqual({});
});

it('saves the first model as the default, and sends no key that was not typed', () => {
  // The entry "gone" belongs to no model of the form and must be dropped. A request limit of 0
  // becomes null, while a waiting time of 0 stays 0.
  const record = recordOf(
    form({
      models: ['o3', 'gpt-4o-mini'],
      modelClassifications: { o3: ['coding', 'embedding'], gone: ['general'] },
      requestsPerMinute: 0,
      rateLimitMaxWaitMinutes: 0,
    }),
  );
  expect(record).toMatchObject({
    id: 'a',
    model: 'o3',
    purposes: ['project_build', 'knowledge_retrieval'],
    declaredEmbeddingModel: true,
    modelClassifications: { o3: ['coding', 'embedding'] },
    requestsPerMinute: null,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: 0,
  });
  // toMatchObject passes over additional fields, so absence needs its own check: a field that is
  // sent, even as null, would no longer keep its stored value.
  for (const field of ['apiKey', 'customRequestTemplate', 'customPromptTokensPath']) {
    expect(record).not.toHaveProperty(field);
  }
  const custom = form({ apiProtocol: 'CUSTOM_JSON', apiKey: ' sk-1 ' });
  expect(recordOf(custom)).toMatchObject({
    apiKey: 'sk-1',
    customResponseTextPath: 'choices.0.message.content',
    customPromptTokensPath: null,
  });
});

// The two Ollama rows differ only in the key header. "localhost.example.test" merely begins like a
// local host and must count as remote.
it.each([
  ['OLLAMA', 'https://ollama.example.test', null, 'local'],
  ['OLLAMA', 'https://ollama.example.test', 'Authorization', 'remote'],
  ['CUSTOM', 'http://127.0.0.1:8080/v1', null, 'local-other'],
  ['CUSTOM', 'http://[::1]:8080/v1', null, 'local-other'],
  ['CUSTOM', 'https://localhost.example.test/v1', null, 'remote'],
  ['OPENAI', 'not an address', 'Authorization', 'remote'],
] as const)(
  'takes %s at %s with the key in %s for %s',
  (providerName, baseUrl, apiKeyHeader, type) => {
    expect(typeOf(agentRecord({ providerName, baseUrl, apiKeyHeader }))).toBe(type);
  },
);

it('finds the preset that an agent was made of', () => {
  for (const { id, values } of ProviderPresets) expect(presetOf(values)?.id).toBe(id);
  const gateway = { providerName: 'CUSTOM', baseUrl: 'https://ai.company.test/v1' } as const;
  expect(presetOf(gateway)?.id).toBe('openai-compatible');
});
