/*
 * Turns stored JSON into a checked workflow definition, either from the snapshot a task carries or
 * from the repository. Both ways end in `parse`, which takes the text through JSON, size and
 * schema in that order and stops at the first that fails. The callers differ only in the wording
 * they hand over for each failure, and each failure raised here is a WorkflowLoadError.
 */
import { messageOf } from '#shared/errors';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import {
  validateWorkflow,
  type WorkflowIssue,
  workflowSchema,
} from '#shared/workflow/workflow-schema';
import { sizeFault } from '#shared/workflow/workflow-size';

import { workflowRepo } from '../../database/repos/workflow-repo';

export class WorkflowLoadError extends Error {
  override readonly name = 'WorkflowLoadError';

  /**
   * `details` is filled only when the document fails the schema; the other failures have just
   * their message.
   */
  constructor(
    message: string,
    readonly details: readonly WorkflowIssue[] = [],
  ) {
    super(message);
  }
}

/** The workflow that a task was made with, or else the stored one. */
export function loadWorkflowForTask(
  workflowId: string,
  snapshot: string | null,
): WorkflowDefinition {
  // An empty snapshot counts as none, too.
  if (!snapshot) return loadWorkflow(workflowId);
  const name = `Workflow snapshot for "${workflowId}"`;
  return parse(snapshot, {
    malformed: `${name} is malformed`,
    invalid: `${name} failed validation`,
    incompatible: `${name} is incompatible with this app version`,
  });
}

export function loadWorkflow(workflowId: string): WorkflowDefinition {
  const stored = workflowRepo.get(workflowId);
  if (!stored) throw new WorkflowLoadError(`Workflow not found: ${workflowId}`);
  return parse(stored.jsonContent, {
    malformed: 'Workflow JSON is malformed',
    invalid: 'Workflow failed validation',
    incompatible: 'Workflow schema parse failed',
  });
}

type Failure = 'malformed' | 'invalid' | 'incompatible';

function parse(json: string, failures: Readonly<Record<Failure, string>>): WorkflowDefinition {
  const document = attempt(failures.malformed, (): unknown => JSON.parse(json));
  // Measured before the schema walks the document, so an oversized one is refused without that
  // work.
  const tooLarge = sizeFault(document);
  if (tooLarge) throw new WorkflowLoadError(tooLarge);
  // A mismatch does not throw here: it leaves `data` undefined and is reported below as invalid,
  // with its issues. "Incompatible" is for a schema that itself throws.
  const { data } = attempt(failures.incompatible, () => workflowSchema.safeParse(document));
  if (data) return data;
  throw new WorkflowLoadError(failures.invalid, validateWorkflow(document).errors);
}

function attempt<Result>(failure: string, run: () => Result): Result {
  try {
    return run();
  } catch (error) {
    throw new WorkflowLoadError(`${failure}: ${messageOf(error)}`);
  }
}
