import { standIn } from '../standin';

export const { watchGlobalSkills } = standIn('Skill watching', () => ({
  /** Returns the function that ends the watch. */
  watchGlobalSkills: () => (): void => {},
}));
