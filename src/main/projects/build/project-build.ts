import { standIn } from '../../standin';
import type { ProjectRunOptions } from '../build-registry';

export const projectBuild = standIn('The project build', (missing) => ({
  /** Builds a project. Resolves when the build has ended, however it did. */
  run: async (_projectId: string, _options: ProjectRunOptions): Promise<void> => missing(),
  /** Goes on with what failed or was paused. */
  retry: async (_projectId: string, _options: ProjectRunOptions): Promise<void> => missing(),
  /** Asks the build of a project to stop. It ends as soon as its steps let it. */
  cancel(_projectId: string): void {},
  /** Pauses the projects whose build ended with an earlier process. */
  recover(): void {},
}));
