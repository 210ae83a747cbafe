import type { WorkspaceLook } from '#shared/scan-work';
import type { StepContext } from '#shared/workflow/step-context';

import type { ToolRun } from '../tool';
import { lookAtFiles } from './folder-scans';

/** The workspace of each run, as the last action left it. */
const looks = new WeakMap<StepContext, Promise<WorkspaceLook>>();

/**
 * Looks at the workspace while the model thinks, so that the next command need not wait for it. What
 * the user changes meanwhile counts for that command.
 */
export function lookAhead({ context, root, policy }: ToolRun): void {
  const look = lookAtFiles(root, policy.protectedPaths);
  looks.set(context, look);
  // It fails for whoever needs it.
  look.catch(() => {});
}

/** Does something that may change any file, and answers how many it has changed. */
export async function countChanges<Result>(
  run: ToolRun,
  work: () => Promise<Result>,
): Promise<{ readonly result: Result; readonly edits: number }> {
  const { context, root, policy } = run;
  if (!looks.has(context)) lookAhead(run);
  const before = await looks.get(context);
  // Until it has ended, nobody knows how the workspace is.
  looks.delete(context);
  const result = await work();
  const after = lookAtFiles(root, policy.protectedPaths, before);
  looks.set(context, after);
  return { result, edits: (await after).changed };
}

export const hasLooked = ({ context }: ToolRun): boolean => looks.has(context);
