import { standIn } from '../standin';

export const supportWatch = standIn('The support watch', () => ({
  start(): void {},
  stop(): void {},
}));
