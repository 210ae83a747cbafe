import type { WorkerHandlers } from '../runtime/run-worker';
import { refuse } from './refuse';

export const pdfOperations: WorkerHandlers<'pdf'> = {
  'pdf:extract': refuse,
  'pdf:extractFromBase64': refuse,
  'pdf:render': refuse,
  'document:extractDocx': refuse,
  'document:extractDocxFromBase64': refuse,
  'document:extractXlsx': refuse,
  'document:extractXlsxFromBase64': refuse,
  'document:extractPptx': refuse,
  'document:generateDocx': refuse,
  'document:generateXlsx': refuse,
  'document:generatePptx': refuse,
};
