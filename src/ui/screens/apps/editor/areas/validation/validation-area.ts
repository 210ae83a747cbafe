/*
 * Sums up the form's health as a status with a colour and a line of counts. Both are derived from
 * the builder's lists of blocking issues and warnings, so they follow the form as it is edited.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { FormBuilder } from '../../form-builder';
import { AreaBlockComponent } from '../area-block';

/** What is wrong with the form, and what its fields ask for. Each line leads to its place. */
@Component({
  selector: 'qx-validation-area',
  imports: [AreaBlockComponent, IconComponent],
  templateUrl: './validation-area.html',
  styleUrl: './validation-area.css',
})
export class ValidationAreaComponent {
  protected readonly builder = inject(FormBuilder);

  /**
   * Blocking issues outrank warnings: one blocking issue and three warnings give 'Needs
   * attention', and the warnings decide only when nothing blocks.
   */
  protected readonly status = computed(() => {
    if (this.builder.blockingIssues().length > 0) {
      return { text: 'Needs attention', tone: 'qx-tone-danger' };
    }
    return this.builder.warningIssues().length > 0
      ? { text: 'Ready with warnings', tone: 'qx-tone-warning' }
      : { text: 'Ready', tone: 'qx-tone-success' };
  });
  protected readonly counts = computed(
    () =>
      `${this.builder.blockingIssues().length} blocking issue(s), ${this.builder.warningIssues().length} warning(s). Saving is blocked until errors are fixed.`,
  );
}
