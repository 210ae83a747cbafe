import type { Attachment } from '#shared/records/attachment';

export const HUMAN_WORK_PRIORITIES = ['low', 'normal', 'high', 'urgent'] as const;
export type HumanWorkPriority = (typeof HUMAN_WORK_PRIORITIES)[number];

/** All but "pending" are final. */
export type HumanWorkStatus = 'pending' | 'approved' | 'rejected' | 'expired' | 'cancelled';

export interface HumanWorkComment {
  readonly id: string;
  readonly author: string;
  readonly content: string;
  /** Attachments of the item's task. */
  readonly evidenceIds: readonly string[];
  readonly createdAt: string;
}

/** A decision that a run waits for. Times are ISO 8601 texts in UTC. */
export interface HumanWorkItem {
  readonly id: string;
  readonly taskId: string;
  readonly title: string;
  readonly description: string;
  readonly status: HumanWorkStatus;
  readonly priority: HumanWorkPriority;
  readonly assignee: string;
  /** When the run stops waiting. */
  readonly dueAt: string;
  readonly escalationAt: string | null;
  readonly escalated: boolean;
  /** Oldest first. */
  readonly comments: readonly HumanWorkComment[];
  /** Everything that a comment ever cited. */
  readonly evidenceIds: readonly string[];
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly resolvedAt: string | null;
}

/** An attachment of a task without its content. */
export interface HumanWorkEvidence extends Pick<Attachment, 'name' | 'mimeType' | 'size' | 'kind'> {
  readonly id: string;
  readonly taskId: string;
  readonly width: number | null;
  readonly height: number | null;
  readonly createdAt: string;
}

export interface HumanWorkItemView extends HumanWorkItem {
  readonly evidence: readonly HumanWorkEvidence[];
}
