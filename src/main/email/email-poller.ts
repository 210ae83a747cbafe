import { standIn } from '../standin';

export const emailPoller = standIn('The e-mail trigger', () => ({
  start(): void {},
  stop(): void {},
}));
