import { standInStep } from '../stand-in-step';

export const handler = standInStep('KNOWLEDGE_QUERY', (settings) => ({
  query: settings.shown('query'),
  tags: settings.shown('tags', 'any'),
  topK: settings.stored('topK', settings.stored('k', 5)),
  outputKey: settings.key('outputKey', 'knowledge'),
}));
