import { standIn } from '../standin';

export const schedulerService = standIn('The scheduler', () => ({
  recover(): void {},
  stop(): void {},
}));
