import { standIn } from '../standin';

export const tsIntelService = standIn('Language intelligence', () => ({
  shutdown(): void {},
}));
