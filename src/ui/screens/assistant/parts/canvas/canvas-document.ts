import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { outsideParts } from '../../../../kit/result/outside-parts';
import { copyToClipboard } from '../../../../kit/small/clipboard';
import { FileExports } from '../../../../services/file-exports';
import { ToastService } from '../../../../services/toast';
import { formatHtmlSource } from './format-html';

export type CanvasMode = 'preview' | 'code' | 'split';
export type CanvasDevice = 'responsive' | 'desktop' | 'tablet' | 'mobile';
export type ArtifactType = 'html' | 'markdown';

/** What the canvas and its workbench hand to each other. */
export interface CanvasState {
  readonly code: string;
  readonly initialHtml: string;
  readonly title: string;
  readonly mode: CanvasMode;
  readonly device: CanvasDevice;
  readonly artifactType: ArtifactType;
  readonly loadsOutside: boolean;
}

const COPIED_MS = 2000;

/** A page or a text that was drawn, with what the user makes of it. */
@Injectable()
export class CanvasDocument {
  private readonly toasts = inject(ToastService);
  private readonly files = inject(FileExports);

  /** As the owner last gave it. */
  readonly initialHtml = signal('');
  readonly code = signal('');
  readonly title = signal('HTML');
  readonly artifactType = signal<ArtifactType>('html');
  readonly mode = signal<CanvasMode>('preview');
  readonly device = signal<CanvasDevice>('responsive');
  readonly userEdited = signal(false);
  readonly previewFailed = signal(false);
  readonly copied = signal(false);
  /** The user lets the page load its pictures, styles and fonts from the web. */
  readonly loadsOutside = signal(false);

  readonly isMarkdown = computed(() => this.artifactType() === 'markdown');
  readonly kind = computed(() => (this.isMarkdown() ? 'Markdown' : 'HTML'));
  readonly sourceModeLabel = computed(() => (this.isMarkdown() ? 'Markdown' : 'Code'));
  readonly isModified = computed(() => this.code() !== this.initialHtml());
  readonly hasPreviewContent = computed(() => this.code().trim() !== '');
  readonly namesOutside = computed(
    () => !this.isMarkdown() && outsideParts(this.code()).length > 0,
  );
  readonly lineCount = computed(() => this.code().split('\n').length);
  readonly bytes = computed(() => new TextEncoder().encode(this.code()).length);
  readonly extension = computed(() => (this.isMarkdown() ? 'md' : 'html'));

  /** The text that the owner got to store last. */
  stored = '';
  /** Hears of every change by the user. */
  edited: (code: string) => void = () => undefined;
  private copiedTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.copiedTimer));
  }

  /**
   * A newer text of the owner. What the user has changed stays. It comes back once it is stored, without
   * the blanks at its ends, when the user may have gone on typing: the way back leads past it.
   */
  give(source: string): void {
    const isOwn = [this.code(), this.stored].some((text) => text.trim() === source.trim());
    if (this.userEdited() && isOwn) return;
    // Who let one page load from the web knows nothing of the next.
    if (source !== this.initialHtml()) this.loadsOutside.set(false);
    this.initialHtml.set(source);
    this.previewFailed.set(false);
    if (!this.userEdited()) this.code.set(source);
  }

  open({ code, initialHtml, title, mode, device, artifactType, loadsOutside }: CanvasState): void {
    this.initialHtml.set(initialHtml);
    this.code.set(code);
    this.title.set(title);
    this.mode.set(mode);
    this.device.set(device);
    this.artifactType.set(artifactType);
    this.loadsOutside.set(loadsOutside);
    this.userEdited.set(code !== initialHtml);
  }

  state(): CanvasState {
    return {
      code: this.code(),
      initialHtml: this.initialHtml(),
      title: this.title(),
      mode: this.mode(),
      device: this.device(),
      artifactType: this.artifactType(),
      loadsOutside: this.loadsOutside(),
    };
  }

  onCodeInput(code: string): void {
    this.userEdited.set(true);
    this.change(code);
  }

  setMode(mode: CanvasMode): void {
    this.mode.set(mode);
    this.previewFailed.set(false);
  }

  formatCode(): void {
    if (this.isMarkdown()) return;
    const formatted = formatHtmlSource(this.code());
    if (formatted === this.code()) {
      this.toasts.info('Format', 'Code already formatted.');
      return;
    }
    this.onCodeInput(formatted);
    this.toasts.success('Formatted', 'HTML code nicely formatted.');
  }

  resetCode(): void {
    this.userEdited.set(false);
    this.change(this.initialHtml());
    this.toasts.info('Canvas Reset', `Restored original generated ${this.kind()}.`);
  }

  async copyCode(): Promise<void> {
    const kind = this.kind();
    if (!(await copyToClipboard(this.code()))) {
      this.toasts.error('Copy Failed', `Could not copy ${kind} to clipboard.`);
      return;
    }
    this.copied.set(true);
    clearTimeout(this.copiedTimer);
    this.copiedTimer = setTimeout(() => this.copied.set(false), COPIED_MS);
    this.toasts.success(`${kind} Copied`, `Canvas ${kind} copied to clipboard.`);
  }

  async downloadSource(): Promise<void> {
    const name =
      this.title()
        .toLowerCase()
        .replaceAll(/[^a-z0-9]+/g, '-') || 'canvas';
    await this.files.save(`${name}.${this.extension()}`, this.code());
  }

  private change(code: string): void {
    this.code.set(code);
    this.previewFailed.set(false);
    this.edited(code);
  }
}
