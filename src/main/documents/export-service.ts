/*
 * Both exports ignore their request and settle as missing() decides, asynchronously.
 */
import { standIn } from '../standin';

export const exportService = standIn('Exporting documents', (missing) => ({
  exportTaskOutput: async (..._request: unknown[]) => missing(),
  exportTaskSnapshot: async (..._request: unknown[]) => missing(),
}));
