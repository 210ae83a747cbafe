import { standInStep } from '../stand-in-step';

export const handler = standInStep('DOCUMENT_CLASSIFY', (settings) => ({
  source: settings.shown('source', 'input message + attachments'),
  categories: `${settings.lines('categories').filter(Boolean).length} configured`,
  outputKey: settings.key('outputKey', 'documentClass'),
}));
