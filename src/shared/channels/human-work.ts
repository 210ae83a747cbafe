/*
 * Declares which calls read and change human work items and what is announced about them.
 * `commands` and `contracts` use the same keys, so each call has its settings in one and its input
 * and answer in the other. The event carries only ids and a status; the full view comes from
 * `list`, `update` or `comment`.
 */
import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  HUMAN_WORK_PRIORITIES,
  type HumanWorkEvidence,
  type HumanWorkItemView,
  type HumanWorkStatus,
} from '#shared/records/human-work';

export const events = eventGroup({
  /** A human work item changed. */
  humanWorkUpdated: carries<{
    readonly itemId: string;
    readonly taskId: string;
    readonly status: HumanWorkStatus;
  }>(),
});

/** Human work items raised by workflows. */
export const commands = commandGroup('humanWork', {
  list: {},
  update: {},
  comment: {},
  taskEvidence: {},
});

/**
 * For `update` only `id` is required, and of the optional fields only `escalationAt` accepts null.
 * A `comment` can consist of `evidenceIds` alone, since `content` may be left out.
 */
export const contracts = () => ({
  /** What is most urgent comes first. */
  list: answers<readonly HumanWorkItemView[]>(),
  update: takes(() =>
    z.object({
      id: z.string().min(1),
      assignee: z.string().max(120).optional(),
      priority: z.enum(HUMAN_WORK_PRIORITIES).optional(),
      dueAt: z.iso.datetime().optional(),
      /** Null removes the escalation. */
      escalationAt: z.iso.datetime().nullish(),
    }),
  ).answers<HumanWorkItemView>(),
  comment: takes(() =>
    z.object({
      id: z.string().min(1),
      author: z.string().max(120).optional(),
      content: z.string().max(4000).optional(),
      evidenceIds: z.array(z.string().min(1)).max(20).optional(),
    }),
  ).answers<HumanWorkItemView>(),
  taskEvidence: takes(() => z.object({ taskId: z.string().min(1) })).answers<
    readonly HumanWorkEvidence[]
  >(),
});
