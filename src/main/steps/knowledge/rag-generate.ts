import { standInStep } from '../stand-in-step';

export const handler = standInStep('RAG_GENERATE', (settings) => ({
  query: settings.shown(['query', 'question']),
  context: settings.shown('context', 'auto query'),
  topK: settings.stored('topK', settings.stored('k', 5)),
  outputKey: settings.key('outputKey', 'ragAnswer'),
}));
