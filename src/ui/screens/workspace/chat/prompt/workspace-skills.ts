import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { IpcClient } from '../../../../services/ipc-client';

/** A skill as the list of a workspace tells of it. */
export interface SkillSummary {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly argumentHint?: string | null;
  readonly source: 'project' | 'global' | 'claude-project' | 'claude-user';
  readonly enabled: boolean;
  /** Another skill of its name comes first. */
  readonly shadowed: boolean;
  readonly userInvocable: boolean;
  readonly issues: readonly { readonly severity: string }[];
}

/** Reads which skills there are. Its place is the store of the skills screen, once that is built. */
@Service()
export class WorkspaceSkills {
  private readonly ipc = inject(IpcClient);
  private readonly changes = signal(0);

  /** Grows with each change of any skill. */
  readonly revision = this.changes.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.skillsChanged, () => this.changes.update((count) => count + 1));
  }

  async list(taskId: string): Promise<readonly SkillSummary[]> {
    const skills = await this.ipc.invoke(IPC.skills.list, { taskId });
    return Array.isArray(skills) ? skills : [];
  }
}
