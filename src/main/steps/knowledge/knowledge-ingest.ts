import { standInStep } from '../stand-in-step';

export const handler = standInStep('KNOWLEDGE_INGEST', (settings) => ({
  paths: settings.shown(['paths', 'filePaths']),
  tags: settings.shown('tags', 'rag'),
  maxFiles: settings.stored('maxFiles', 30),
  outputKey: settings.key('outputKey', 'knowledgeIngest'),
}));
