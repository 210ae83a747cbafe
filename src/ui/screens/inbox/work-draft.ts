import { Injectable, signal } from '@angular/core';

import type { HumanWorkItemView, HumanWorkPriority } from '#shared/records/human-work';

import { toLocalTime } from './local-time';

/** What the user types about one work item. It stays while the page shows something else. */
@Injectable()
export class WorkDraft {
  /** The id of the work item whose panel is open. */
  readonly workId = signal<string | undefined>(undefined);
  readonly assignee = signal('');
  readonly priority = signal<HumanWorkPriority>('normal');
  readonly dueAt = signal('');
  readonly escalationAt = signal('');
  readonly author = signal('');
  /** Also goes with the decision itself. */
  readonly comment = signal('');
  readonly selectedEvidenceIds = signal<readonly string[]>([]);

  open({ id, assignee, priority, dueAt, escalationAt }: HumanWorkItemView): void {
    this.workId.set(id);
    this.assignee.set(assignee);
    this.priority.set(priority);
    this.dueAt.set(toLocalTime(dueAt));
    this.escalationAt.set(toLocalTime(escalationAt));
    this.author.set('Local reviewer');
    this.comment.set('');
    this.selectedEvidenceIds.set([]);
  }

  close(): void {
    this.workId.set(undefined);
  }
}
