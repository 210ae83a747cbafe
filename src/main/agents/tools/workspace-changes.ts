import type { WorkspaceLook } from '#shared/worker-calls/scan';
import type { StepContext } from '#shared/workflow/step-context';

import type { ToolRun } from '../tool';
import { lookAtFiles } from '../../workspaces/files/folder-scans';

/** Undefined when the workspace could not be read, which must not cost the outcome of a command. */
type Look = Promise<WorkspaceLook | undefined>;

/** The workspace of each run, as the last action left it. */
const looks = new WeakMap<StepContext, Look>();

function look({ context, root, policy }: ToolRun, before?: WorkspaceLook): Look {
  const seen = lookAtFiles(root, policy.protectedPaths, before).catch(() => undefined);
  looks.set(context, seen);
  return seen;
}

/**
 * Looks at the workspace while the model thinks, so that the next command need not wait for it. What
 * the user changes meanwhile counts for that command.
 */
export const lookAhead = (run: ToolRun): void => void look(run);

export const hasLooked = ({ context }: ToolRun): boolean => looks.has(context);

/** Does something that may change any file, and answers how many it has changed. */
export async function countChanges<Result>(
  run: ToolRun,
  work: () => Promise<Result>,
): Promise<{ readonly result: Result; readonly edits: number }> {
  const before = await (looks.get(run.context) ?? look(run));
  // Until it has ended, nobody knows how the workspace is.
  looks.delete(run.context);
  const result = await work();
  const after = await look(run, before);
  return { result, edits: after?.changed ?? 0 };
}
