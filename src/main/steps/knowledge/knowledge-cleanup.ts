import { standInStep } from '../stand-in-step';

export const handler = standInStep('KNOWLEDGE_CLEANUP', (settings) => ({
  tags: settings.shown('tags', 'any'),
  source: settings.shown('source', 'any'),
  olderThanDays: settings.stored('olderThanDays', 'none'),
  dryRun: settings.stored('dryRun', 'true'),
  outputKey: settings.key('outputKey', 'knowledgeCleanup'),
}));
