import { standIn } from '../standin';

export const projectSpecService = standIn('The project build', () => ({
  recover(): void {},
  /** How many projects are being built or about to be. */
  activeBuildCount: (): number => 0,
  isRunning: (_projectId: string): boolean => false,
}));
