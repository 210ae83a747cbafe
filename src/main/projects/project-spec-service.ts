import { standIn } from '../standin';

export const projectSpecService = standIn('The project build', () => ({
  recover(): void {},
  /** How many projects are being built or about to be. */
  activeBuildCount: (): number => 0,
  isRunning: (_projectId: string): boolean => false,
  /** Asks the build of a project to stop. It ends as soon as its steps let it. */
  cancel(_projectId: string): void {},
}));
