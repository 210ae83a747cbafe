import type { AgentProvider } from './agent-providers';

/** An agent for tests and examples, with nothing set up but what is given. */
export function agent(given: Partial<AgentProvider>): AgentProvider {
  return {
    id: 'PV1',
    providerName: 'OLLAMA',
    active: false,
    hasApiKey: false,
    model: null,
    models: [],
    modelClassifications: {},
    ...given,
  };
}
