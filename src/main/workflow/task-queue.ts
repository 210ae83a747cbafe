import { standIn } from '../standin';

export const taskQueue = standIn('The task queue', () => ({
  recover(): void {},
}));
