import { standIn } from '../standin';

export const backupService = standIn('The daily backup', () => ({
  start(): void {},
  stop(): void {},
}));
