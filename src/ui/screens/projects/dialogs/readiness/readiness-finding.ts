/*
 * Turns one finding into what its template shows: tone, category, whether it is still open, and
 * the record of its waiver. The finding comes in as an input, while the draft of a reason is read
 * from the shared ProjectReadinessModel by the finding's id.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { IntakeFinding } from '#shared/projects/readiness';

import { IconComponent } from '../../../../kit/icon/icon';
import { momentText } from '../../../../kit/time/moment-text';
import { ProjectReadinessModel, SHORTEST_REASON } from './project-readiness-model';

const TONES = { blocker: 'qx-tone-danger', warning: 'qx-tone-warning', info: '' };

/** One thing that a build would stumble over: repaired, accepted with a reason, or looked at. */
@Component({
  selector: 'qx-readiness-finding',
  imports: [IconComponent],
  templateUrl: './readiness-finding.html',
  styleUrl: './readiness-finding.css',
})
export class ReadinessFindingComponent {
  protected readonly model = inject(ProjectReadinessModel);

  readonly finding = input.required<IntakeFinding>();
  readonly readOnly = input(false);
  readonly openSpec = output<string>();

  protected readonly shortestReason = SHORTEST_REASON;
  /**
   * A waiver wins over the severity: a waived blocker gets '' and no longer 'qx-tone-danger'.
   */
  protected readonly tone = computed(() =>
    this.finding().waiver ? '' : TONES[this.finding().severity],
  );
  protected readonly category = computed(() => this.finding().category.replaceAll('_', ' '));
  /**
   * Findings of severity 'info' count as closed even without a waiver.
   */
  protected readonly isOpen = computed(
    () => !this.finding().waiver && this.finding().severity !== 'info',
  );
  protected readonly canAutoFix = computed(() => this.model.canAutoFix(this.finding()));
  /** No reason lets a build begin whose specs wait for each other. */
  protected readonly canWaive = computed(() => this.finding().category !== 'dependency_cycle');
  protected readonly reason = computed(() => this.model.waiverDraft(this.finding().id));
  /**
   * Measured without the blanks around it, so '  ok ' counts as 2.
   */
  protected readonly reasonLength = computed(() => this.reason().trim().length);
  /**
   * Stays empty without a waiver, since && hands the missing value on.
   */
  protected readonly waiverRecord = computed(() => {
    const waiver = this.finding().waiver;
    return waiver && [waiver.reason, waiver.actor, momentText(waiver.createdAt)].join(' · ');
  });

  protected openFindingSpec(): void {
    // Takes the first spec where a finding names several; with an empty list nothing is emitted.
    const [specId] = this.finding().specIds;
    if (specId) this.openSpec.emit(specId);
  }
}
