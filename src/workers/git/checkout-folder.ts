import { join } from 'node:path';

/** Where a workspace keeps its repository unless it was told otherwise. */
export const checkoutFolder = (workspaceDir: string): string => join(workspaceDir, 'repo');
