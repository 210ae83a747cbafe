import { standIn } from '../standin';

export const webhookServer = standIn('The webhook receiver', () => ({
  start(): void {},
  stop(): void {},
}));
