import { PathSecurityError, resolveInWorkspace } from '../security/path-guard';

/** The absolute path of a path that an action names. It fails for one that leaves the workspace. */
export function safeResolve(root: string, path: string): string {
  try {
    return resolveInWorkspace(root, path);
  } catch (error) {
    if (!(error instanceof PathSecurityError)) throw error;
    throw new Error(`Path "${path}" is outside the workspace.`, { cause: error });
  }
}
