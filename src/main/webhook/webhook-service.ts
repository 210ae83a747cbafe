import { standIn } from '../standin';

export const webhookService = standIn('The webhook trigger', () => ({
  async onBoot(): Promise<void> {},
}));
