import { standInStep } from '../stand-in-step';

export const handler = standInStep('STRUCTURED_EXTRACT', (settings) => ({
  source: settings.shown('source', 'input message + attachments'),
  schema: settings.shown('schema') ? 'configured' : 'missing',
  outputKey: settings.key('outputKey', 'extractedData'),
}));
