/*
 * Shows a generated bundle for review, before anything is stored. The view state is computed from
 * the one input, so a new bundle renews the issues, the summary and the steps together.
 */
import { Component, computed, input } from '@angular/core';

import { generatedAppCompatibilityIssues } from '#shared/apps/compatibility';
import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { STEP_CONTRACTS } from '#shared/steps/step-tables';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { fieldTypeLabel } from '../editor/fields/field-types';
import { AppAvatarComponent } from '../list/app-avatar';

/**
 * Keyed by the preview mode of the app; a new mode needs a text here.
 */
const BESIDE = {
  default: 'Shows its runs beside the form',
  none: 'Shows the form alone',
  result: 'Shows the result beside the form',
} as const;

/** A new app as the AI wrote it: what it asks for, what it does, and whether that fits together. */
@Component({
  selector: 'qx-generated-app',
  imports: [AppAvatarComponent, IconComponent],
  templateUrl: './generated-app.html',
  styleUrl: './generated-app.css',
})
export class GeneratedAppComponent {
  readonly result = input.required<GeneratedAppBundle>();

  /**
   * Holds errors and warnings alike, told apart by their severity.
   */
  protected readonly issues = computed(() => generatedAppCompatibilityIssues(this.result()));
  protected readonly errors = computed(
    () => this.issues().filter(({ severity }) => severity === 'error').length,
  );
  /**
   * Errors go first and hide the warnings: with 1 error and 2 warnings it counts 1 issue. Without
   * errors, what is left counts as warnings.
   */
  protected readonly state = computed(() => {
    const errors = this.errors();
    return errors ? counted(errors, 'issue') : counted(this.issues().length, 'warning');
  });
  protected readonly beside = computed(() => BESIDE[this.result().app.previewMode]);
  /**
   * Keeps only what the list shows. A type without a contract appears under its raw name instead
   * of failing.
   */
  protected readonly steps = computed(() =>
    this.result().workflow.steps.map(({ id, name, type }) => ({
      id,
      name,
      // A model may have made up a type.
      type: STEP_CONTRACTS[type]?.title ?? type,
    })),
  );

  protected readonly fieldType = fieldTypeLabel;
}
