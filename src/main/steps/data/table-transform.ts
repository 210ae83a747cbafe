import { standInStep } from '../stand-in-step';

export const handler = standInStep('TABLE_TRANSFORM', (settings) => ({
  source: settings.shown(['source', 'data'], 'results.extractedData'),
  columns: settings.shown('columns', 'all'),
  sortBy: settings.shown('sortBy', 'none'),
  limit: settings.stored('limit', 'all'),
  outputKey: settings.key('outputKey', 'table'),
}));
