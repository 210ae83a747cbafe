import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { MappingDraft } from './mapping-draft';

/** Tries the mapping on data that the user types, and tells what comes of it. */
@Component({
  selector: 'qx-mapping-preview',
  imports: [IconComponent],
  templateUrl: './mapping-preview.html',
  styleUrl: './mapping-preview.css',
})
export class MappingPreviewComponent {
  protected readonly draft = inject(MappingDraft);
  protected readonly outputs = computed(() =>
    JSON.stringify(this.draft.preview()?.outputs, null, 2),
  );
  private readonly result = viewChild<ElementRef<HTMLElement>>('result');

  constructor() {
    // In a low window, it comes below the fold.
    afterRenderEffect(() => {
      if (this.draft.preview()) this.result()?.nativeElement.scrollIntoView({ block: 'nearest' });
    });
  }
}
