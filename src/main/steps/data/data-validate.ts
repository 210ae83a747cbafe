import { standInStep } from '../stand-in-step';

export const handler = standInStep('DATA_VALIDATE', (settings) => ({
  source: settings.shown(['source', 'data'], 'results.extractedData'),
  requiredFields: settings.shown('requiredFields', 'none'),
  failOnInvalid: settings.stored('failOnInvalid', 'true'),
  outputKey: settings.key('outputKey', 'validation'),
}));
