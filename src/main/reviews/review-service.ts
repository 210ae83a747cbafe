/*
 * Opens reviews of workflow releases and reports which of them still match the workflow as it
 * stands. Creating one takes a preview of the promotion, refuses it if there are blockers, commits
 * the release's artifacts to a Git folder and only then stores the request, with the result of
 * that commit. The fingerprint from the preview ties these together: it goes into the commit and
 * the store, and a later status call compares it with a freshly built package. Decisions and
 * comments go straight to the store.
 */
import type {
  ConfigurationReviewPolicy,
  ConfigurationReviewRequest,
  ConfigurationReviewStatus,
  ReviewDecision,
  ReviewTarget,
} from '#shared/records/configuration-review';
import type { ComparedArtifact, PromotionArtifact } from '#shared/workflow/promotion/release';

import { generateId } from '../core/generate-id';
import { buildPackage } from '../workflows/promotion/promotion-package';
import { workflowPromotionService } from '../workflows/promotion/promotion-service';
import { commitReviewArtifact } from './commit-review';
import {
  assertNoActiveReview,
  configurationReviewStore,
  currentReviewer,
} from '../workflows/promotion/review-store';

const MAX_TITLE = 160;
const MAX_DESCRIPTION = 2000;

export interface ReviewInput {
  readonly workflowId: string;
  readonly target: ReviewTarget;
  readonly title: string;
  readonly description?: string;
  /** Takes the place of the policy's. */
  readonly repositoryPath?: string;
}

export interface DecisionInput {
  readonly id: string;
  readonly decision: ReviewDecision;
  readonly note?: string;
  /** Of the release that the user saw. */
  readonly expectedFingerprint: string;
}

/** Lets people sign off one exact release of a workflow, with a commit as the evidence. */
export const configurationReviewService = {
  /** The reviews of one workflow, or of all. */
  status(workflowId?: string): ConfigurationReviewStatus {
    const policy = configurationReviewStore.policy();
    const reviews = configurationReviewStore.list(workflowId);
    // Each workflow is packaged once, however many reviews it has: three reviews of two workflows
    // cost two builds.
    const current = new Map(
      [...new Set(reviews.map((review) => review.workflowId))].map((id) => [id, fingerprintOf(id)]),
    );
    return {
      policy,
      requests: reviews.map((review) => ({
        ...review,
        stale: current.get(review.workflowId) !== review.fingerprint,
      })),
      canManagePolicy: true,
      canCreate: true,
      canDecide: true,
    };
  },

  setPolicy(policy: ConfigurationReviewPolicy): ConfigurationReviewStatus {
    configurationReviewStore.setPolicy(policy);
    return configurationReviewService.status();
  },

  async create(input: ReviewInput): Promise<ConfigurationReviewRequest> {
    const { workflowId, target } = input;
    const preview = workflowPromotionService.preview(workflowId, target);
    const { workflowName, workflowVersion, fingerprint, artifacts, secretReferences } = preview;
    // Has to come before the commit, so that a blocked release leaves nothing in the repository.
    if (preview.blockers.length > 0) {
      throw new Error(`Review blocked: ${preview.blockers.join(' ')}`);
    }
    assertNoActiveReview({ workflowId, target, fingerprint });
    // An empty path falls back to the policy's, which `??` would not do. A path of spaces alone
    // does not fall back: it is trimmed to nothing and refused below.
    const folder = (
      input.repositoryPath || configurationReviewStore.policy().repositoryPath
    ).trim();
    if (!folder) {
      throw new Error('Choose a clean Git repository for configuration review artifacts.');
    }

    const id = generateId('CR');
    const createdAt = new Date().toISOString();
    // Throws on a bad title, so it has to run before the commit.
    const title = cleanTitle(input.title);
    const author = currentReviewer();
    // Awaited before the request is stored: if the commit fails, no review is left without its
    // evidence. The id and time are made beforehand because both records carry them.
    const git = await commitReviewArtifact(
      folder,
      {
        schemaVersion: 1,
        reviewId: id,
        workflow: { id: workflowId, name: workflowName, version: workflowVersion },
        target,
        fingerprint,
        artifacts: artifacts.map(withoutChange),
        secretReferences,
        submittedBy: author,
        submittedAt: createdAt,
      },
      title,
    );
    return configurationReviewStore.add({
      id,
      workflowId,
      workflowName,
      workflowVersion,
      target,
      fingerprint,
      title,
      description: (input.description ?? '').trim().slice(0, MAX_DESCRIPTION),
      state: 'open',
      stale: false,
      author,
      artifacts,
      secretReferences,
      git,
      votes: [],
      comments: [],
      createdAt,
      updatedAt: createdAt,
    });
  },

  decide: ({ id, decision, note = '', expectedFingerprint }: DecisionInput) =>
    configurationReviewStore.decide(id, decision, note, expectedFingerprint),

  comment: ({ id, body }: { readonly id: string; readonly body: string }) =>
    configurationReviewStore.comment(id, body),
};

function withoutChange(compared: ComparedArtifact): PromotionArtifact {
  const { change: _, ...artifact } = compared;
  return artifact;
}

/** Of the workflow as it is now. Undefined when it can no longer be released, such as a deleted one. */
function fingerprintOf(workflowId: string): string | undefined {
  try {
    return buildPackage(workflowId).fingerprint;
  } catch {
    return undefined;
  }
}

function cleanTitle(text: string): string {
  // Runs of whitespace, line breaks included, become one space before the length is measured. 160
  // characters pass and 161 throw.
  const title = text.trim().replace(/\s+/g, ' ');
  if (!title) throw new Error('Review title is required.');
  if (title.length <= MAX_TITLE) return title;
  throw new Error(`Review title must be ${MAX_TITLE} characters or fewer.`);
}
