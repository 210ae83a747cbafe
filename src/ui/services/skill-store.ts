import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { SkillSource, SkillSummary } from '#shared/skills/skill-summary';

import { IpcClient } from './ipc-client';

/** Whose skills are meant, beside those of all projects. */
export interface SkillLocation {
  readonly projectId?: string;
  readonly taskId?: string;
}

/** Where a skill comes from, in words. */
export const SKILL_SOURCE_LABELS: Readonly<Record<SkillSource, string>> = {
  project: 'This project',
  global: 'All projects',
  'claude-project': 'Claude (this project)',
  'claude-user': 'Claude (your account)',
};

/** The skills, as the main process finds them. */
@Service()
export class SkillStore {
  private readonly ipc = inject(IpcClient);
  private readonly changes = signal(0);

  /** Grows with each change of any skill. */
  readonly revision = this.changes.asReadonly();

  constructor() {
    this.ipc.on(IPC_EVENTS.skillsChanged, () => this.changes.update((count) => count + 1));
  }

  list(location: SkillLocation = {}): Promise<readonly SkillSummary[]> {
    return this.ipc.invoke(IPC.skills.list, { ...location });
  }
}
