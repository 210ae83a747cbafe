import type { Logger } from '../core/logger';
import { getAppPaths } from '../core/paths';
import { isWithinWorkspaces } from '../security/path-guard';

/** Leaves a warning in the log when agents are to work in a folder that Orvane does not manage. */
export function warnIfUnsafeWorkspace(folder: string | undefined, logger: Logger): void {
  if (!folder || isWithinWorkspaces(folder)) return;
  logger.warn(
    `Task workspace "${folder}" is outside the managed workspaces directory "${getAppPaths().workspaces}". The AI agent will be able to read and write files in this directory. Ensure this is intentional — do not point at production or sensitive directories.`,
  );
}
