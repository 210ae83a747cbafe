import { standInStep } from '../stand-in-step';

export const handler = standInStep('DOCUMENT_EXPORT', (settings) => ({
  title: settings.shown('title', 'Document'),
  outputPath: settings.shown('outputPath'),
  sourceFormat: settings.stored('sourceFormat', 'markdown'),
}));
