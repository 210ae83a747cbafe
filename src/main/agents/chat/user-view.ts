/*
 * Describes for the agent's goal what the user is looking at and how the project's last run
 * failed. Both parts are optional, and with neither the result is an empty string.
 */
import type { UserView } from '#shared/records/chat-coding';
import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { splitPolicyList } from '#shared/agent/policy';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { getAgenticPolicyForProvider } from '../../policy/stored-policies';
import { resolveInWorkspace } from '../../security/path-guard';
import { isProtectedPlace } from '../../workspaces/files/protection';
import { runService } from '../../workspaces/run/run-service';

const MOST_SELECTED = 6000;
const MOST_OUTPUT = 6000;

type Run = Pick<StepContext, 'task' | 'workspaceDir' | 'providers' | 'redact'>;

/** What "this" and "the error" mean: the file in front of the user, and how their last run failed. */
export async function describeUserView(
  { task, workspaceDir, providers, redact }: Run,
  view: UserView | undefined,
): Promise<string> {
  // Masking comes before shortening in both uses below, because a secret cut in half would no
  // longer match.
  const mask = (text: string) => redactSensitiveData(redact(text));
  const parts: string[] = [];
  if (view) {
    parts.push(`Open file: ${view.path}`);
    const { protectedPaths } = getAgenticPolicyForProvider(providers[0]?.id);
    const patterns = splitPolicyList(protectedPaths);
    const file = resolveInWorkspace(workspaceDir, view.path);
    // The text of a protected file is left out, though its path is still named above.
    if (view.selection && !(await isProtectedPlace(workspaceDir, file, patterns))) {
      const { from, to, text } = view.selection;
      parts.push(`Selected lines ${from} to ${to}:\n${startOf(mask(text), MOST_SELECTED)}`);
    }
  }
  const failure = runService.lastFailure(task.id);
  // A selection keeps its beginning, but a failure keeps its last 6000 characters, since output
  // tends to name the error at its end.
  if (failure) parts.push(`The project's last run failed:\n${mask(failure).slice(-MOST_OUTPUT)}`);
  return parts.length > 0 ? `# What the User Sees\n${parts.join('\n\n')}` : '';
}
