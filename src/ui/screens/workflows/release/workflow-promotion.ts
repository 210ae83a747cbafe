/*
 * Joins the template of a release dialog to the Promotion object that holds its state. Promotion
 * is provided by the component itself, so a newly opened dialog gets a fresh one and shares no
 * progress with an earlier dialog. Loading starts in the constructor and is not awaited, so the
 * template has to cope with being drawn before the data is there. The stages and the two text
 * functions are fields because a template reaches only members of its class.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { RELEASE_STAGES } from '#shared/workflow/promotion/release';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../kit/page/page-state';
import { MomentPipe } from '../../../kit/time/moment';
import type { PromotionDialogData } from './open-promotion-dialog';
import { Promotion, stageTitle } from './promotion';
import { PromotionReportComponent } from './promotion-report';
import { ConfigurationReviewComponent } from './review/configuration-review';
import { shortHash } from './short-hash';

/** Releases a stored workflow to one environment after the other. */
@Component({
  selector: 'qx-workflow-promotion',
  imports: [
    ConfigurationReviewComponent,
    MomentPipe,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    PromotionReportComponent,
  ],
  providers: [Promotion],
  host: { class: 'qx-dialog' },
  templateUrl: './workflow-promotion.html',
  styleUrl: './workflow-promotion.css',
})
export class WorkflowPromotionComponent {
  protected readonly data = inject<PromotionDialogData>(DIALOG_DATA);
  protected readonly promotion = inject(Promotion);
  private readonly dialog = inject<DialogRef<void>>(DialogRef);

  protected readonly environments = RELEASE_STAGES;
  protected readonly title = stageTitle;
  protected readonly shortHash = shortHash;

  constructor() {
    void this.promotion.load();
  }

  protected close(): void {
    this.dialog.close();
  }
}
