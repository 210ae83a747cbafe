import { standIn } from '../standin';

export const { seedDefaults } = standIn('The built-in content', () => ({
  seedDefaults(): void {},
}));
