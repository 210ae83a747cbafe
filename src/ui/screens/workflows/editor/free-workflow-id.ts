import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { IpcClient } from '../../../services/ipc-client';
import { WorkflowStore } from '../../../services/workflow-store';
import { newWorkflowId } from './new-workflow';

/**
 * A definition from elsewhere can have the id of a workflow that is stored here: it would replace
 * that one. With the id of a deleted one, it would still get its secrets.
 */
@Service()
export class FreeWorkflowId {
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(WorkflowStore);

  /** The definition as it is, or with a new id when its own may be taken. */
  async withFreeId(definition: WorkflowDefinition): Promise<WorkflowDefinition> {
    const isFree = await this.isFree(definition.id).catch(() => false);
    return isFree ? definition : { ...definition, id: newWorkflowId() };
  }

  private async isFree(id: string): Promise<boolean> {
    const [secrets] = await Promise.all([
      this.ipc.invoke(IPC.secrets.list, { workflowId: id }),
      this.store.load(),
    ]);
    return secrets.length === 0 && !this.store.workflows().some((each) => each.id === id);
  }
}
