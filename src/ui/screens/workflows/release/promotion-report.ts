/*
 * Shows what a `PromotionPreview` says about a release, with a list of notices derived from it.
 * Both inputs come from the parent, and the notices are worked out again when either changes.
 * Whether the release is blocked is handed in, not decided here.
 */
import { Component, computed, input } from '@angular/core';

import type { PromotionPreview } from '#shared/workflow/promotion/release';

import { IconComponent } from '../../../kit/icon/icon';
import { stageTitle } from './promotion';
import { shortHash } from './short-hash';

const CHANGE_TONES = {
  added: 'qx-badge qx-tone-success',
  changed: 'qx-badge qx-tone-warning',
  removed: 'qx-badge qx-tone-danger',
  unchanged: 'quiet',
} as const;

/** What a release holds, how that differs from the environment, and what stands in its way. */
@Component({
  selector: 'qx-promotion-report',
  imports: [IconComponent],
  templateUrl: './promotion-report.html',
  styleUrl: './promotion-report.css',
})
export class PromotionReportComponent {
  readonly preview = input.required<PromotionPreview>();
  readonly isBlocked = input.required<boolean>();

  protected readonly title = stageTitle;
  protected readonly shortHash = shortHash;
  protected readonly tones = CHANGE_TONES;
  protected readonly notices = computed(() => noticesOf(this.preview(), this.isBlocked()));
}

interface Notice {
  readonly tone: 'danger' | 'warning' | 'success';
  readonly title: string;
  readonly lines: readonly string[];
}

/**
 * The order of the result is fixed: blocked, warnings, current, review. A blocked release with one
 * warning and a required review gives three notices in just that order.
 */
function noticesOf(preview: PromotionPreview, isBlocked: boolean): Notice[] {
  const { blockers, warnings, prerequisite, prerequisiteSatisfied } = preview;
  const notices: Notice[] = warnings.map((warning) => ({
    tone: 'warning',
    title: 'Credential boundary',
    lines: [warning],
  }));
  if (isBlocked) {
    // The unmet prerequisite leads, before the other blockers. If test is required first, the line
    // asks for a promotion to Test; a prerequisite of null adds no line.
    const first =
      prerequisite && !prerequisiteSatisfied
        ? [`Promote this exact fingerprint to ${stageTitle(prerequisite)} first.`]
        : [];
    // The warnings are already in the list, so this one has to go in front of them.
    notices.unshift({
      tone: 'danger',
      title: 'Promotion blocked',
      lines: [...first, ...blockers],
    });
  }
  if (preview.alreadyCurrent) {
    notices.push({
      tone: 'success',
      title: 'Environment is current',
      lines: ['This exact fingerprint is already deployed.'],
    });
  }
  if (preview.reviewRequired) notices.push(reviewNotice(preview));
  return notices;
}

/**
 * Called only when a review is required, so "not approved" here means that the approval is still
 * needed.
 */
const reviewNotice = ({ reviewApproved, reviewRequestId }: PromotionPreview): Notice =>
  reviewApproved
    ? {
        tone: 'success',
        title: 'Git review approved',
        lines: [`Review ${reviewRequestId} matches this exact fingerprint.`],
      }
    : {
        tone: 'danger',
        title: 'Git review required',
        lines: ['Production requires an approved review bound to this exact fingerprint.'],
      };
