import { changesFilesOnly, describeAgentAction } from '#shared/agent/actions';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { safeResolve } from '../../safe-resolve';
import type { ToolRun } from '../../tool';
import { applyEdits, type FileEdit } from '../../../workspaces/files/file-applier';
import { isProtectedPlace, takesProtected } from '../../../workspaces/files/protection';

/** A change that is still to be allowed. */
type Change = Pick<ToolRun, 'root' | 'action' | 'policy'>;

const untouchable = ({ policy }: Change): string[] => [
  ...policy.protectedPaths,
  ...policy.immutablePaths,
];

/**
 * The guard knows paths by their names. Here it shows what stands at them, and where links lead:
 * a change must not take the workspace or anything protected along.
 */
export async function assertChangeable(run: Change, path: string): Promise<void> {
  const place = safeResolve(run.root, path);
  const patterns = untouchable(run);
  const isProtected =
    (await isProtectedPlace(run.root, place, patterns)) ||
    (await takesProtected(run.root, place, patterns));
  if (!isProtected) return;
  throw new WorkflowBlockedError(
    `Agentic coding blocked ${describeAgentAction(run.action)} because "${path}" is protected from changes.`,
  );
}

/** The same for all paths of a file action, so that nobody is asked about what cannot be done. */
export async function assertAllChangeable(change: Change): Promise<void> {
  const { path, new_path: newPath } = change.action;
  if (!changesFilesOnly(change.action)) return;
  for (const end of [path, newPath]) if (end) await assertChangeable(change, end);
}

/** Applies one edit. The failure, if there is one, is a text for the model. */
export async function applyChange(
  run: ToolRun,
  edit: FileEdit,
): Promise<{ readonly changed: boolean; readonly failure?: string }> {
  await assertChangeable(run, edit.path);
  let failure: string | undefined;
  const warn = (message: string) => (failure = message);
  const { context, root } = run;
  // Nothing more to protect: that was seen to above.
  const changes = await applyEdits(context.task.id, root, [edit], warn, []);
  return { changed: changes.length > 0, failure };
}
