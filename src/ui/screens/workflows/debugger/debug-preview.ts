/*
 * Shows the preview of a debug step: a title derived from its mode and status, and values as
 * indented JSON. The preview comes in as an input, while the dialog around it provides the
 * StepDebugging that is injected here.
 */
import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  input,
  viewChild,
} from '@angular/core';

import type { WorkflowDebugPreview } from '#shared/records/workflow-debug';

import { IconComponent } from '../../../kit/icon/icon';
import type { OutputDifference } from './compare-outputs';
import { jsonText } from './fixture-texts';
import { StepDebugging } from './step-debugging';

/**
 * Keyed by status, so a new status in OutputDifference does not compile until it has a tone here.
 */
const TONES: Readonly<Record<OutputDifference['status'], string>> = {
  same: '',
  changed: 'qx-tone-warning',
  removed: 'qx-tone-warning',
  added: 'qx-tone-info',
};

/** What came of a step, beside what was expected of it. */
@Component({
  selector: 'qx-debug-preview',
  imports: [IconComponent],
  host: { '[class]': 'preview().status' },
  templateUrl: './debug-preview.html',
  styleUrl: './debug-preview.css',
})
export class DebugPreviewComponent {
  protected readonly debugging = inject(StepDebugging);
  private readonly heading = viewChild.required<ElementRef<HTMLElement>>('heading');

  readonly preview = input.required<WorkflowDebugPreview>();

  protected readonly tones = TONES;
  protected readonly title = computed(() => {
    const { mode, status } = this.preview();
    // The mode goes first, so a preview that was not executed reads as blocked whatever its
    // status.
    if (mode !== 'executed') return 'Execution blocked';
    return status === 'failed' ? 'Execution failed' : 'Execution comparison';
  });

  constructor() {
    // In a low window, it comes below the fold.
    afterNextRender(() => this.heading().nativeElement.scrollIntoView({ block: 'nearest' }));
  }

  protected format(value: unknown): string {
    // JSON.stringify gives no text for undefined, which stands for a missing key. A null is a
    // value and prints as null.
    return value === undefined ? '—' : jsonText(value);
  }
}
