import { redactWith } from '#shared/redaction/known-secrets';
import { passwordsIn } from '#shared/redaction/logins';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { createLogger } from '../../core/logger';
import { semanticVersion } from '../../records/read-workflow';
import { subWorkflowCalls } from '../../records/workflow-references';
import { readSecrets } from '../../step-kit/templates/read-secrets';

const log = createLogger('engine');

/**
 * The secrets of a workflow and of all that it calls. Each reads only its own, but hands them over in
 * what it gives and takes: so all of them are hidden everywhere in the run.
 */
export class RunSecrets {
  /** Also those that were replaced meanwhile. */
  readonly #values = new Set<string>();
  #hide = redactWith([]);

  constructor(workflow: WorkflowDefinition) {
    // A run that goes on from an earlier one has what calls gave that are not made again.
    for (const id of calledWorkflows(workflow)) this.of(id);
    for (const password of passwordsIn(JSON.stringify(workflow))) this.#values.add(password);
  }

  /** The secrets of one of the workflows by name, as they are now. */
  of(workflowId: string): Record<string, string> {
    const secrets = readSecrets(workflowId);
    for (const value of Object.values(secrets)) this.#values.add(value);
    this.#hide = redactWith(this.#values);
    return secrets;
  }

  /** Hides what somebody entered for this run alone. */
  add(values: Iterable<string>): void {
    for (const value of values) this.#values.add(value);
    this.#hide = redactWith(this.#values);
  }

  readonly redact = (text: string): string => this.#hide(text);
}

/** The ids of the workflows that this one leads to, as far as they can be read. */
function calledWorkflows(workflow: WorkflowDefinition, found = new Map<string, string>()) {
  for (const { targetId, version } of subWorkflowCalls(workflow)) {
    const call = `${targetId} ${version}`;
    if (found.has(call)) continue;
    found.set(call, targetId);
    try {
      const called = semanticVersion(targetId, version);
      if (called) calledWorkflows(called, found);
    } catch (error) {
      // The call itself will fail with the reason.
      log.debug('A called workflow cannot be read', { workflowId: targetId, error });
    }
  }
  return new Set(found.values());
}
