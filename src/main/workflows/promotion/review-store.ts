/*
 * Keeps configuration reviews and the policy that says whether production needs one, each as JSON
 * under its own setting. A review is added once per workflow state and target, then collects votes
 * and comments until it is closed. Each change reads the whole list, replaces or prepends one
 * entry, and writes the list back with an audit entry in the same transaction. Promotion asks
 * here, by fingerprint, whether an approved review exists.
 */
import {
  type ConfigurationReviewPolicy,
  type ConfigurationReviewRequest,
  REVIEW_GATES,
  REVIEW_TARGETS,
  type ReviewDecision,
  type Reviewer,
} from '#shared/records/configuration-review';
import { oneOf } from '#shared/one-of';
import { isRecord, parseJson } from '#shared/workflow/json-value';
import type { ReleaseStage } from '#shared/workflow/promotion/release';

import { currentActor, recordAudit } from '../../audit/audit';
import { accountIdentity } from '../../core/account';
import { generateId } from '../../core/generate-id';
import { withTransaction } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

const POLICY_SETTING = 'configuration.review.policy.v1';
const REVIEWS_SETTING = 'configuration.reviews.v1';
/**
 * Counts the reviews of all workflows together. New ones go to the front, so adding number 201
 * drops the oldest.
 */
const MAX_REQUESTS = 200;
/**
 * For each review. The newest comment stands first, so the oldest ones are cut.
 */
const MAX_COMMENTS = 200;
const MAX_TEXT = 2000;
const MAX_COMMENT_LENGTH = 4000;

/**
 * What each decision does to the state of the review, and the name under which it is audited.
 */
const DECISIONS = {
  approve: { state: 'approved', audit: 'Configuration Review Approved' },
  'request-changes': { state: 'changes-requested', audit: 'Configuration Changes Requested' },
} as const;

/** Whether a release needs an approved review, and which one it has. */
export interface ReviewRequirement {
  /**
   * Can be true for production only. The approval below is looked up for other targets as well.
   */
  readonly required: boolean;
  readonly approved: boolean;
  readonly requestId: string | null;
}

/** The reviews and their policy. What cannot be read is never replaced. */
export const configurationReviewStore = {
  policy(): ConfigurationReviewPolicy {
    // A policy that was never saved reads as an empty object and so gets the defaults: the review
    // is optional and the path is empty.
    const text = settingsRepo.get(POLICY_SETTING);
    const stored = text === undefined ? {} : parseJson(text);
    if (stored === undefined) throw new Error('Configuration review policy is unreadable.');
    return normalizePolicy(stored);
  },

  setPolicy(policy: ConfigurationReviewPolicy): ConfigurationReviewPolicy {
    // Read before anything is written: an unreadable policy throws here and is not overwritten.
    const oldValue = configurationReviewStore.policy();
    const newValue = normalizePolicy(policy);
    withTransaction(() => {
      settingsRepo.set(POLICY_SETTING, JSON.stringify(newValue));
      audit('Configuration Review Policy Updated', newValue, oldValue);
    });
    return newValue;
  },

  /** The reviews of one workflow, or of all, newest first. */
  list(workflowId?: string): ConfigurationReviewRequest[] {
    const text = settingsRepo.get(REVIEWS_SETTING);
    const stored = text === undefined ? [] : parseJson(text);
    // Failing is better than returning an empty list, since the next save would then replace the
    // whole history.
    if (!Array.isArray(stored)) throw new Error('Configuration review history is unreadable.');
    const reviews = stored.filter(isReview);
    return workflowId === undefined
      ? reviews
      : reviews.filter((review) => review.workflowId === workflowId);
  },

  add(review: ConfigurationReviewRequest): ConfigurationReviewRequest {
    // Throws before anything is written. The new review then goes to the front, which keeps the
    // list newest first.
    assertNoActiveReview(review);
    withTransaction(() => {
      save([review, ...configurationReviewStore.list()]);
      audit('Configuration Review Created', auditShape(review));
    });
    return review;
  },

  decide(
    id: string,
    decision: ReviewDecision,
    note: string,
    expectedFingerprint: string,
  ): ConfigurationReviewRequest {
    // The caller names the fingerprint that the decision is about. It must be the one under
    // review, or the vote would count for a state that the reviewer did not look at.
    const review = find(id);
    if (review.state === 'closed') throw new Error('Closed reviews cannot receive decisions.');
    if (review.fingerprint !== expectedFingerprint) {
      throw new Error(
        'This review is stale because the workflow fingerprint changed. Submit a new revision.',
      );
    }
    const vote = {
      id: generateId('RV'),
      reviewer: currentReviewer(),
      decision,
      note: note.trim().slice(0, MAX_TEXT),
      createdAt: new Date().toISOString(),
    };
    // The latest decision alone sets the state; votes are not counted. An approval after requested
    // changes makes the review approved, and a later request for changes takes that back. Earlier
    // votes stay in the list.
    const { state, audit: action } = DECISIONS[decision];
    const decided = {
      ...review,
      state,
      stale: false,
      votes: [vote, ...review.votes],
      updatedAt: vote.createdAt,
    };
    return replace(decided, action, { ...auditShape(decided), note: vote.note });
  },

  comment(id: string, text: string): ConfigurationReviewRequest {
    const review = find(id);
    if (review.state === 'closed') throw new Error('Closed reviews cannot receive comments.');
    // Trimmed before the check, so a comment of nothing but spaces is refused as empty.
    const body = text.trim().slice(0, MAX_COMMENT_LENGTH);
    if (!body) throw new Error('Review comment is required.');
    const comment = {
      id: generateId('RC'),
      author: currentReviewer(),
      body,
      createdAt: new Date().toISOString(),
    };
    const commented = {
      ...review,
      comments: [comment, ...review.comments].slice(0, MAX_COMMENTS),
      updatedAt: comment.createdAt,
    };
    return replace(commented, 'Configuration Review Commented', {
      reviewId: id,
      commentId: comment.id,
    });
  },

  /** An approval holds for its exact fingerprint, and for no other state of the workflow. */
  requirement(workflowId: string, target: ReleaseStage, fingerprint: string): ReviewRequirement {
    // The state must be approved at this moment. A review that was closed, or that got a request
    // for changes after its approval, no longer counts.
    const approved = configurationReviewStore
      .list(workflowId)
      .find(
        (review) =>
          review.state === 'approved' &&
          review.target === target &&
          review.fingerprint === fingerprint,
      );
    return {
      required:
        target === 'production' &&
        configurationReviewStore.policy().productionReview === 'required',
      approved: approved !== undefined,
      requestId: approved?.id ?? null,
    };
  },

  assertApproved(workflowId: string, target: ReleaseStage, fingerprint: string): void {
    const review = configurationReviewStore.requirement(workflowId, target, fingerprint);
    // Where no review is required, the promotion passes even if a review exists without approval.
    if (!review.required || review.approved) return;
    throw new Error(
      'Production promotion requires an approved Git-backed review for this exact fingerprint.',
    );
  },
};

/**
 * Active means anything but closed, so an approved review blocks a second one too. The same
 * fingerprint may still be under review for another target, and a changed workflow has a new
 * fingerprint and may be submitted again.
 */
export function assertNoActiveReview({
  workflowId,
  target,
  fingerprint,
}: Pick<ConfigurationReviewRequest, 'workflowId' | 'target' | 'fingerprint'>): void {
  const isActive = configurationReviewStore
    .list(workflowId)
    .some(
      (review) =>
        review.state !== 'closed' && review.target === target && review.fingerprint === fingerprint,
    );
  if (!isActive) return;
  throw new Error(
    'An active review already exists for this exact workflow fingerprint and target.',
  );
}

export function currentReviewer(): Reviewer {
  // The defaults cover a missing account or field. The next line also handles an empty display
  // name, which falls back to the email and then to the fixed name.
  const { displayName = '', email = '' } = accountIdentity.current() ?? {};
  return { displayName: displayName || email || 'Local user', email };
}

/**
 * Searches the reviews of all workflows and throws when there is none, so callers need no check
 * for undefined.
 */
function find(id: string): ConfigurationReviewRequest {
  const review = configurationReviewStore.list().find((each) => each.id === id);
  if (!review) throw new Error('Configuration review not found.');
  return review;
}

function replace(
  changed: ConfigurationReviewRequest,
  action: string,
  newValue: object,
): ConfigurationReviewRequest {
  withTransaction(() => {
    // Swaps the entry in its place, so a vote or comment does not move an old review to the front.
    // The order stays that of creation, on which the limit in save depends.
    save(configurationReviewStore.list().map((each) => (each.id === changed.id ? changed : each)));
    audit(action, newValue);
  });
  return changed;
}

/**
 * Cuts from the end, so callers must pass the list newest first.
 */
function save(reviews: readonly ConfigurationReviewRequest[]): void {
  settingsRepo.set(REVIEWS_SETTING, JSON.stringify(reviews.slice(0, MAX_REQUESTS)));
}

function audit(action: string, newValue: object, oldValue?: object): void {
  recordAudit({
    action,
    actor: currentActor(),
    oldValue,
    newValue,
    source: 'configuration-review',
  });
}

/**
 * The part of a review that goes into the audit entry: enough to identify the reviewed state,
 * without the votes and comments.
 */
const auditShape = (review: ConfigurationReviewRequest) => ({
  reviewId: review.id,
  workflowId: review.workflowId,
  target: review.target,
  fingerprint: review.fingerprint,
  state: review.state,
  commitSha: review.git.commitSha,
});

/**
 * Serves stored and newly set policies alike, so both follow the same rules. Object turns null
 * into an empty object, which can be taken apart without an error, and an unknown gate becomes
 * optional.
 */
function normalizePolicy(stored: unknown): ConfigurationReviewPolicy {
  const { productionReview, repositoryPath }: Partial<Record<string, unknown>> = Object(stored);
  return {
    productionReview: oneOf(productionReview, REVIEW_GATES, 'optional'),
    repositoryPath:
      typeof repositoryPath === 'string' ? repositoryPath.trim().slice(0, MAX_TEXT) : '',
  };
}

/**
 * Checks the parts that other code here relies on: the votes and comments are spread into new
 * lists, and the audit entry reads the commit from git.
 */
function isReview(entry: unknown): entry is ConfigurationReviewRequest {
  return (
    isRecord(entry) &&
    [entry.id, entry.workflowId, entry.fingerprint].every((text) => typeof text === 'string') &&
    REVIEW_TARGETS.some((target) => target === entry.target) &&
    [entry.artifacts, entry.votes, entry.comments].every(Array.isArray) &&
    isRecord(entry.git)
  );
}
