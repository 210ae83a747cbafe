import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';

import { formatBytes } from '#shared/text/byte-size';

import { IconComponent } from '../../../../kit/icon/icon';
import type { IconName } from '../../../../kit/icon/icons';

export type PreviewKind = 'pdf' | 'audio' | 'video' | 'binary';

const KINDS: Record<PreviewKind, { readonly label: string; readonly icon: IconName }> = {
  pdf: { label: 'PDF document', icon: 'book' },
  audio: { label: 'Audio file', icon: 'mic' },
  video: { label: 'Video file', icon: 'monitor' },
  binary: { label: 'Binary file', icon: 'file' },
};

/** The pages fill the width, without small pictures of them beside. */
const PDF_VIEW = '#navpanes=0&view=FitH';

/** Shows or plays a file that is no text. Where that is not possible, it leads to other programs. */
@Component({
  selector: 'qx-ide-file-preview',
  imports: [IconComponent],
  templateUrl: './file-preview.html',
  styleUrl: './file-preview.css',
})
export class IdeFilePreviewComponent {
  readonly kind = input.required<PreviewKind>();
  readonly src = input.required<string>();
  readonly name = input('');
  readonly mime = input('');
  /** In bytes. */
  readonly size = input(0);

  readonly openExternal = output();
  readonly revealInFolder = output();

  private readonly sanitizer = inject(DomSanitizer);

  protected readonly mediaError = linkedSignal({ source: this.src, computation: () => false });
  protected readonly shown = computed(() => (this.mediaError() ? 'binary' : this.kind()));
  protected readonly typeLabel = computed(() => KINDS[this.kind()].label);
  protected readonly icon = computed(() => KINDS[this.kind()].icon);
  protected readonly sizeLabel = computed(() => formatBytes(this.size()));
  protected readonly facts = computed(() => this.join(this.sizeLabel(), this.mime()));
  protected readonly mediaFacts = computed(() => this.join(this.typeLabel(), this.facts()));
  /** The address leads to a file of the workspace, which its own origin serves. */
  protected readonly safeFrameSrc = computed(() =>
    this.sanitizer.bypassSecurityTrustResourceUrl(`${this.src()}${PDF_VIEW}`),
  );

  protected onMediaError(): void {
    this.mediaError.set(true);
  }

  private join(...facts: readonly string[]): string {
    return facts.filter(Boolean).join(' · ');
  }
}
