import { standInStep } from '../stand-in-step';

export const handler = standInStep('DOCUMENT_COMPARE', (settings) => ({
  before: settings.shown('before') ? 'configured' : 'empty',
  after: settings.shown('after') ? 'configured' : 'empty',
  outputKey: settings.key('outputKey', 'documentDiff'),
}));
