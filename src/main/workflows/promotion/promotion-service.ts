/*
 * Decides whether a workflow may move to a stage, and records the release when it may. Preview and
 * promotion share one path: the workflow is packed afresh and compared with the stored releases.
 * Promotion then passes through the checks in turn, from the expected fingerprint over blockers
 * and stages to the review and, for production, the policy. Only after these does it write the
 * release, together with its audit entry. A refusal is an exception and leaves the history without
 * a new release.
 */
import {
  type ComparedArtifact,
  PREREQUISITES,
  type PromotionArtifact,
  type PromotionPreview,
  type ReleaseStage,
  type WorkflowRelease,
} from '#shared/workflow/promotion/release';

import { recordAudit } from '../../audit/audit';
import { generateId } from '../../core/generate-id';
import { withTransaction } from '../../database/client';
import { policyService } from '../../policy/policy-service';
import { configurationReviewStore } from './review-store';
import { buildPackage, type PackedWorkflow } from './promotion-package';
import { addRelease, readReleases, sealed, type StoredRelease } from './release-store';

/**
 * A longer note is cut without an error, after its outer spaces are removed.
 */
const MAX_NOTE_LENGTH = 1000;

export interface PromotionRequest {
  readonly workflowId: string;
  readonly target: ReleaseStage;
  readonly note?: string;
  /** The user saw the preview and agreed. */
  readonly approved?: boolean;
  /** The fingerprint of that preview. */
  readonly expectedFingerprint?: string;
}

/** Takes one exact state of a workflow, with all that belongs to it, from stage to stage. */
export const workflowPromotionService = {
  preview: (workflowId: string, target: ReleaseStage): PromotionPreview =>
    previewPackage(buildPackage(workflowId), target, readReleases()),

  history: (workflowId: string): WorkflowRelease[] =>
    readReleases()
      .filter((release) => release.workflowId === workflowId)
      .map(toPublic),

  // Packs once and uses that result for the checks and for the release, so what is stored is what
  // was checked. A second call to buildPackage in between could pick up a newer state.
  promote(request: PromotionRequest): WorkflowRelease {
    const { workflowId, target, note = '', approved = false } = request;
    const packed = buildPackage(workflowId);
    // Without an expected fingerprint the package is compared with itself and passes, so a caller
    // who wants this protection must send the one from the preview.
    if ((request.expectedFingerprint ?? packed.fingerprint) !== packed.fingerprint) {
      throw new Error(
        'The workflow, or something that belongs to it, was changed meanwhile. Nothing was promoted: look at the new preview first.',
      );
    }
    const preview = previewPackage(packed, target, readReleases());
    refuseEarly(preview, approved);
    const { fingerprint, workflowName, workflowVersion } = preview;
    // Applies to the fingerprint just packed, so an approved review of an earlier state does not
    // help.
    configurationReviewStore.assertApproved(workflowId, target, fingerprint);
    if (target === 'production') {
      policyService.assert({ action: 'promotion.production', context: { workflowId, approved } });
    }

    // The seal covers the fields of the release, so they have to be complete before this call. For
    // production, sealed replaces the null seal and the false flag given here.
    const release = sealed({
      id: generateId('PR'),
      workflowId,
      workflowName,
      workflowVersion,
      environment: target,
      fingerprint,
      artifactCount: packed.artifacts.length,
      secretReferences: preview.secretReferences,
      note: note.trim().slice(0, MAX_NOTE_LENGTH),
      approved: target === 'development' || approved,
      createdAt: new Date().toISOString(),
      integritySeal: null,
      immutable: false,
      package: packed.package,
      artifacts: packed.artifacts,
    });
    // The release and its audit entry belong together, so both are written in one transaction.
    withTransaction(() => {
      addRelease(release);
      const { id: releaseId, workflowVersion: version, environment, artifactCount } = release;
      recordAudit({
        action: 'Workflow Promoted',
        source: 'workflow-promotion',
        newValue: { releaseId, workflowId, version, environment, fingerprint, artifactCount },
      });
    });
    return toPublic(release);
  },
};

function previewPackage(
  { workflow, artifacts, fingerprint, blockers, package: content }: PackedWorkflow,
  target: ReleaseStage,
  releases: readonly StoredRelease[],
): PromotionPreview {
  const { secretReferences } = content;
  const own = releases.filter(({ workflowId }) => workflowId === workflow.id);
  // The releases come newest first, so the first match is what the stage holds now. The
  // prerequisite below is looser: any release of the earlier stage still in the list will do, if
  // its fingerprint is the same.
  const latest = own.find(({ environment }) => environment === target);
  const prerequisite = PREREQUISITES[target];
  const review = configurationReviewStore.requirement(workflow.id, target, fingerprint);
  return {
    workflowId: workflow.id,
    workflowName: workflow.name,
    workflowVersion: workflow.workflowVersion,
    target,
    fingerprint,
    artifacts: compareArtifacts(artifacts, latest?.artifacts ?? []),
    secretReferences,
    blockers,
    warnings:
      secretReferences.length > 0
        ? [
            `${secretReferences.length} credential reference(s) must be configured separately in the target environment; secret values are never promoted.`,
          ]
        : [],
    approvalRequired: target !== 'development',
    prerequisite,
    prerequisiteSatisfied:
      !prerequisite ||
      own.some(
        (release) => release.environment === prerequisite && release.fingerprint === fingerprint,
      ),
    alreadyCurrent: latest?.fingerprint === fingerprint,
    reviewRequired: review.required,
    reviewApproved: review.approved,
    reviewRequestId: review.requestId,
  };
}

function compareArtifacts(
  current: readonly PromotionArtifact[],
  released: readonly PromotionArtifact[],
): ComparedArtifact[] {
  // The kind is part of the key, because an app and a form could have the same id.
  const keyOf = ({ kind, id }: PromotionArtifact) => `${kind}:${id}`;
  const before = new Map(released.map((artifact) => [keyOf(artifact), artifact.hash]));
  const now = new Set(current.map(keyOf));
  return [
    ...current.map((artifact) => {
      // No earlier hash means added, an equal one unchanged and another one changed. At the first
      // promotion to a stage the map is empty, so all artifacts are added.
      const hash = before.get(keyOf(artifact));
      const change =
        hash === undefined ? 'added' : hash === artifact.hash ? 'unchanged' : 'changed';
      return { ...artifact, change } as const;
    }),
    ...released
      .filter((artifact) => !now.has(keyOf(artifact)))
      .map((artifact) => ({ ...artifact, change: 'removed' }) as const),
  ];
}

/** Fails with the first reason against the promotion, before anybody else is asked. */
function refuseEarly(preview: PromotionPreview, approved: boolean): void {
  // The order decides which message the user sees. A workflow new to development, sent to test
  // without approval, is told about the missing stage and not about the approval.
  const { target, blockers, prerequisite } = preview;
  const stage = target.charAt(0).toUpperCase() + target.slice(1);
  if (blockers.length > 0) throw new Error(`Promotion blocked: ${blockers.join(' ')}`);
  if (!preview.prerequisiteSatisfied) {
    throw new Error(`Promote this exact release to ${prerequisite} before ${target}.`);
  }
  if (preview.approvalRequired && !approved) {
    throw new Error(`${stage} promotion requires explicit approval after reviewing the diff.`);
  }
  // Compares with the latest release of the stage only. After releases A and B, state A can
  // therefore be promoted again, which allows a way back.
  if (preview.alreadyCurrent) throw new Error(`${stage} already has this exact release.`);
}

/**
 * Callers get the facts about a release but not its content, which stays in the store.
 */
function toPublic(stored: StoredRelease): WorkflowRelease {
  const { package: _, artifacts: __, ...release } = stored;
  return release;
}
