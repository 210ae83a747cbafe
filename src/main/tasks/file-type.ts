/*
 * Answers `application/octet-stream` for every path, whatever the first bytes are.
 */
import { standIn } from '../standin';

export const { workspaceFileMime } = standIn('File type detection', () => ({
  workspaceFileMime: (_path: string, _firstBytes: Uint8Array): string => 'application/octet-stream',
}));
