/*
 * Keeps the approval items that runs wait for, from the first question to the decision, expiry or
 * cancellation. An operation that changes something reads the whole list from the store, builds
 * changed copies, writes the list back and then tells listeners and, mostly, the audit trail. All
 * of it is synchronous, so no other call can slip in between reading and writing; an await there
 * would let one call overwrite another. Copies are matched to their originals by object identity,
 * so an item must come from the same read as the list it is replaced in.
 */
import { IPC_EVENTS } from '#shared/channels';
import type {
  HumanWorkComment,
  HumanWorkEvidence,
  HumanWorkItem,
  HumanWorkItemView,
  HumanWorkPriority,
  HumanWorkStatus,
} from '#shared/records/human-work';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { generateId } from '../core/generate-id';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { readHumanWork, writeHumanWork } from './human-work-store';

/** Longest texts, in characters. */
const MAX = { title: 200, text: 4000, person: 120 } as const;
/**
 * The newest are kept; older ones drop off the item.
 */
const MAX_COMMENTS = 100;
/**
 * Applies to a single comment, while an item gathers evidence over all its comments.
 */
const MAX_CITED = 20;

const NOBODY = 'Unassigned';
const REVIEWER = 'Local reviewer';

/**
 * Lower numbers come first. The gaps of ten leave room for escalated items: an escalated high one
 * gets 5, between urgent at 0 and plain high at 10.
 */
const RANK: Readonly<Record<HumanWorkPriority, number>> = {
  urgent: 0,
  high: 10,
  normal: 20,
  low: 30,
};
/** An escalated item comes before those of its priority, yet after those of the next one. */
const ESCALATED_AHEAD = 5;
/**
 * Above the largest pending rank of 30, so what is resolved ends up last whatever its priority
 * was.
 */
const RESOLVED_RANK = 100;

/**
 * Title and description together identify the question: a request that repeats both takes up the
 * pending item, and a change in either replaces it.
 */
export interface ApprovalRequest {
  readonly taskId: string;
  readonly title: string;
  readonly description: string;
  readonly assignee?: string;
  readonly priority?: HumanWorkPriority;
  /**
   * Due dates are also compared as text, so they need one common format that sorts by time, such
   * as toISOString gives.
   */
  readonly dueAt: string;
  /**
   * Without it the item never escalates.
   */
  readonly escalationAt?: string | null;
}

/** What may change while an item is pending. A null escalation time removes it. */
export type HumanWorkPatch = Partial<
  Pick<HumanWorkItem, 'assignee' | 'priority' | 'dueAt' | 'escalationAt'>
>;

/**
 * Either some content or at least one evidence id is required. Without an author, the local
 * reviewer is named.
 */
export interface CommentInput {
  readonly author?: string;
  readonly content?: string;
  readonly evidenceIds?: readonly string[];
}

/** The decisions that runs wait for, or waited for, with what people said about them. */
export const humanWorkService = {
  /** What is most urgent comes first. Items whose time has come escalate now. */
  list(): HumanWorkItemView[] {
    // Has to come before the read below, which would otherwise still show and sort by the old
    // priorities.
    escalateDue();
    return readHumanWork()
      .sort((one, other) => rankOf(one) - rankOf(other) || compare(one.dueAt, other.dueAt))
      .map(withEvidence);
  },

  // Does not escalate anything, so an item whose escalation time has passed shows its old priority
  // here until the next list.
  get(id: string): HumanWorkItemView | null {
    const item = readHumanWork().find((each) => each.id === id);
    return item ? withEvidence(item) : null;
  },

  /**
   * The pending item of a task that waits for approval. One that asks the same, left over from a run
   * that was interrupted, is taken up again with all that people chose for it, and ends no earlier than
   * a new one; one that asks for something else ends.
   */
  ensureApproval(request: ApprovalRequest): HumanWorkItemView {
    const { taskId, dueAt, escalationAt = null, priority = 'normal' } = request;
    // Checked before anything is written: a request with bad dates leaves the task's present item
    // as it was.
    validateSchedule(dueAt, escalationAt);
    const now = new Date().toISOString();
    // Cleaned before the comparison below, since stored texts are clean. Otherwise ' Release '
    // would not match the stored 'Release' and an interrupted run would lose its item.
    const asked = {
      title: clean(request.title, MAX.title),
      description: clean(request.description, MAX.text),
      assignee: clean(request.assignee || NOBODY, MAX.person),
      priority,
      dueAt,
      escalationAt,
      updatedAt: now,
    };
    const isSame = (item: HumanWorkItem) =>
      item.title === asked.title && item.description === asked.description;
    // Writes the list itself, so the read has to come after it. A list read earlier would bring
    // the closed item back to pending when it is stored below.
    closePending((item) => item.taskId === taskId && !isSame(item));

    const items = readHumanWork();
    // Whatever is still pending for the task now asks the same question.
    const pending = items.find((item) => isPendingOf(item, taskId));
    // Assignee, priority and escalation time of a pending item stay as people set them. Only the
    // due date may move, and only to a later one: stored 18:00 against asked 13:00 on the same day
    // stays 18:00.
    const item: HumanWorkItem = pending
      ? { ...pending, dueAt: pending.dueAt > dueAt ? pending.dueAt : dueAt, updatedAt: now }
      : {
          id: generateId('HW'),
          taskId,
          status: 'pending',
          escalated: false,
          comments: [],
          evidenceIds: [],
          createdAt: now,
          resolvedAt: null,
          ...asked,
        };
    // An item taken up again moves to the front as well, which puts it farthest from the end where
    // the store cuts.
    writeHumanWork([item, ...items.filter((each) => each !== pending)]);
    publish(item);
    if (!pending) audit('Human Work Created', summary(item));
    return withEvidence(item);
  },

  update(id: string, patch: HumanWorkPatch): HumanWorkItemView {
    return change(id, 'Human Work Updated', (item) => {
      if (item.status !== 'pending') {
        throw new Error('Resolved work items cannot be reassigned or rescheduled.');
      }
      // Defaults fill in only what is undefined. A null escalation time passes through and so
      // removes the stored one.
      const {
        assignee = item.assignee,
        priority = item.priority,
        dueAt = item.dueAt,
        escalationAt = item.escalationAt,
      } = patch;
      // Checks the merged dates, because moving one of them can clash with the stored other: due
      // in 20 minutes fails while escalation is set for 30.
      validateSchedule(dueAt, escalationAt);
      // Only a changed date must lie ahead, so an item that is past due can still be reassigned.
      if (dueAt !== item.dueAt && Date.parse(dueAt) <= Date.now()) {
        throw new Error('Choose a due date that is still to come: the approval ends then.');
      }
      // Names the four fields one by one, so nothing else in the patch reaches the stored item.
      return {
        assignee: clean(assignee, MAX.person) || NOBODY,
        priority,
        dueAt,
        escalationAt,
      };
    });
  },

  // Works on resolved items too, unlike an update. All checks run before the write, so a refused
  // comment leaves nothing behind.
  comment(id: string, input: CommentInput): HumanWorkItemView {
    const items = readHumanWork();
    const item = findItem(items, id);
    const content = clean(input.content ?? '', MAX.text);
    // Repeated ids fall out before the cut, so they do not use up the limit. Missing ids give an
    // empty list.
    const cited = [...new Set(input.evidenceIds)].slice(0, MAX_CITED);
    const known = new Set(cited.length > 0 ? evidenceOf(item.taskId).map((each) => each.id) : []);
    // A single id from elsewhere refuses the whole comment.
    if (cited.some((evidenceId) => !known.has(evidenceId))) {
      throw new Error('Evidence must belong to the linked task.');
    }
    if (!content && cited.length === 0) {
      throw new Error('Add a comment or select at least one evidence attachment.');
    }
    const comment = newComment(content, input.author, cited);
    const commented = replace(items, item, {
      ...withComment(item, comment),
      updatedAt: comment.createdAt,
    });
    const { author } = comment;
    // The trail gets the number of attachments, not the text of the comment.
    audit('Human Work Commented', {
      itemId: id,
      taskId: item.taskId,
      author,
      evidenceCount: cited.length,
    });
    return withEvidence(commented);
  },

  /** Ends the pending item of a task, if there is one. */
  resolveTask(taskId: string, status: Exclude<HumanWorkStatus, 'pending'>, note?: string): void {
    // Nothing pending is no error: the item may have been closed before the answer came.
    const item = readHumanWork().find((each) => isPendingOf(each, taskId));
    if (!item) return;
    const content = clean(note ?? '', MAX.text);
    // The status must follow the spread, because withComment returns the whole item with its
    // pending status. An empty note spreads to nothing and leaves no comment.
    change(item.id, 'Human Work Resolved', () => ({
      ...(content && withComment(item, newComment(content))),
      status,
      resolvedAt: new Date().toISOString(),
    }));
  },

  /** Ends the items of all tasks that wait for nobody any more. Those still under way may ask again. */
  reconcileActiveTasks(activeTaskIds: readonly string[]): void {
    closePending(({ taskId }) => !activeTaskIds.includes(taskId) && !isUnderWay(taskId));
  },

  /** What a comment on the task's items can cite. */
  taskEvidence: (taskId: string): HumanWorkEvidence[] => evidenceOf(taskId),
};

/** After a restart, a run that waits for people comes back to its question when it gets a place. */
function isUnderWay(taskId: string): boolean {
  // A task that does not exist has no status and counts as over.
  const status = taskRepo.get(taskId)?.status;
  return status === 'QUEUED' || ACTIVE_TASK_STATUSES.some((active) => active === status);
}

function evidenceOf(taskId: string): HumanWorkEvidence[] {
  return taskAttachmentRepo.listOutlines(taskId);
}

/**
 * Evidence is looked up at each read, in the order in which it was cited. An attachment that is
 * gone is left out without an error.
 */
function withEvidence(item: HumanWorkItem): HumanWorkItemView {
  const files = item.evidenceIds.length > 0 ? evidenceOf(item.taskId) : [];
  const evidence = item.evidenceIds.flatMap((id) => files.find((file) => file.id === id) ?? []);
  return { ...item, evidence };
}

/**
 * The flag makes this happen once per item, so a priority that people lower afterwards stays. Low
 * and normal rise to high; urgent stays urgent.
 */
function escalateDue(): void {
  const now = Date.now();
  changeAll(
    'Human Work Escalated',
    ({ status, escalated, escalationAt }) =>
      status === 'pending' && !escalated && !!escalationAt && Date.parse(escalationAt) <= now,
    ({ priority }) => ({
      escalated: true,
      priority: priority === 'urgent' ? 'urgent' : 'high',
    }),
  );
}

/**
 * The due date decides how an item ends: at or past it means expired, before it cancelled.
 */
function closePending(isOver: (item: HumanWorkItem) => boolean): void {
  const now = new Date();
  changeAll(
    'Human Work Reconciled',
    (item) => item.status === 'pending' && isOver(item),
    ({ dueAt }) => ({
      status: Date.parse(dueAt) <= now.getTime() ? 'expired' : 'cancelled',
      resolvedAt: now.toISOString(),
    }),
  );
}

/** Changes every item that the rule picks, and stores them at once. */
function changeAll(
  action: string,
  isMeant: (item: HumanWorkItem) => boolean,
  patchOf: (item: HumanWorkItem) => Partial<HumanWorkItem>,
): void {
  const items = readHumanWork();
  const updatedAt = new Date().toISOString();
  const changed = new Map(
    items.filter(isMeant).map((item) => [item, { ...item, ...patchOf(item), updatedAt }]),
  );
  // Listing calls this each time, so without a match nothing is written or announced.
  if (changed.size === 0) return;
  writeHumanWork(items.map((item) => changed.get(item) ?? item));
  // Runs after the write, so a listener that reads the item back finds the new state.
  for (const item of changed.values()) {
    audit(action, summary(item));
    publish(item);
  }
}

/**
 * The patch is worked out before anything is written, so when patchOf throws, the stored item
 * stays unchanged. The new updatedAt comes last and wins over the patch.
 */
function change(
  id: string,
  action: string,
  patchOf: (item: HumanWorkItem) => Partial<HumanWorkItem>,
): HumanWorkItemView {
  const items = readHumanWork();
  const item = findItem(items, id);
  const updatedAt = new Date().toISOString();
  const changed = replace(items, item, { ...item, ...patchOf(item), updatedAt });
  audit(action, summary(changed), summary(item));
  return withEvidence(changed);
}

/**
 * Returns the very object from the given list, which is what replace needs to find it again.
 */
function findItem(items: readonly HumanWorkItem[], id: string): HumanWorkItem {
  const item = items.find((each) => each.id === id);
  if (!item) throw new Error('Human work item not found.');
  return item;
}

/**
 * Compares by identity: an equal copy of the old item would match nothing, and the change would
 * not be stored.
 */
function replace(
  items: readonly HumanWorkItem[],
  old: HumanWorkItem,
  item: HumanWorkItem,
): HumanWorkItem {
  writeHumanWork(items.map((each) => (each === old ? item : each)));
  publish(item);
  return item;
}

/**
 * Cited ids are kept on the item itself, each once, so they outlast the comments that brought them
 * when those are cut.
 */
function withComment(item: HumanWorkItem, comment: HumanWorkComment): HumanWorkItem {
  return {
    ...item,
    comments: [...item.comments, comment].slice(-MAX_COMMENTS),
    evidenceIds: [...new Set([...item.evidenceIds, ...comment.evidenceIds])],
  };
}

/**
 * Takes the content as it is; callers clean it first.
 */
function newComment(
  content: string,
  author?: string,
  evidenceIds: readonly string[] = [],
): HumanWorkComment {
  return {
    id: generateId('HC'),
    author: clean(author || REVIEWER, MAX.person),
    content,
    evidenceIds,
    createdAt: new Date().toISOString(),
  };
}

/**
 * Null or an empty escalation time means none. Invalid dates need their own checks, because
 * comparisons with NaN are false and would let them through.
 */
function validateSchedule(dueAt: string, escalationAt: string | null): void {
  const due = Date.parse(dueAt);
  if (Number.isNaN(due)) throw new Error('Work item due date is invalid.');
  if (!escalationAt) return;
  const escalation = Date.parse(escalationAt);
  if (Number.isNaN(escalation)) throw new Error('Work item escalation date is invalid.');
  if (escalation >= due) throw new Error('Escalation must occur before the due date.');
}

/** A text without control characters, except for tabs and line ends. */
function clean(text: string, max: number): string {
  // The pattern removes control characters below 0x20 other than tab, line feed and carriage
  // return. Cutting comes last, so removed characters do not count towards the length.
  return text
    .trim()
    .replace(/[^\P{Cc}\t\n\r\x7f-\x9f]/gu, '')
    .slice(0, max);
}

function isPendingOf(item: HumanWorkItem, taskId: string): boolean {
  return item.taskId === taskId && item.status === 'pending';
}

/**
 * For example, an escalated normal item gets 20 - 5 = 15, and a resolved urgent one 100.
 */
function rankOf({ status, priority, escalated }: HumanWorkItem): number {
  if (status !== 'pending') return RESOLVED_RANK;
  return RANK[priority] - (escalated ? ESCALATED_AHEAD : 0);
}

/**
 * Compares plain text, which equals the order in time for dates from toISOString.
 */
function compare(one: string, other: string): number {
  return one < other ? -1 : one > other ? 1 : 0;
}

/**
 * Carries only ids and status; whoever needs more has to read the item.
 */
function publish({ id: itemId, taskId, status }: HumanWorkItem): void {
  eventBus.publish(IPC_EVENTS.humanWorkUpdated, { itemId, taskId, status });
}

function audit(action: string, newValue: object, oldValue?: object): void {
  recordAudit({ action, newValue, oldValue, source: 'human-work' });
}

/** What the audit trail keeps of an item. */
function summary(item: HumanWorkItem) {
  // Title, description and comments are left out.
  const { id, taskId, status, priority, assignee, dueAt, escalationAt, escalated } = item;
  return { id, taskId, status, priority, assignee, dueAt, escalationAt, escalated };
}
