import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import type { KnowledgeDocumentText } from '#shared/records/knowledge';
import { counted } from '#shared/text/counted';

import { statusText } from '../../../kit/badge/status-text';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { MomentPipe } from '../../../kit/time/moment';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { ToastService } from '../../../services/toast';
import { AnswerModeComponent } from '../answer-mode';
import { readTags } from '../tags';
import { textPieces, wholeText } from './text-pieces';

export interface KnowledgeEditResult {
  readonly title: string;
  readonly tags: string[];
  readonly enhanceWithAi: boolean;
  readonly verbatimPassageLimit: number;
}

/** Shows the whole text of a document. Closes with what the user has changed, or with nothing. */
@Component({
  selector: 'qx-knowledge-detail-dialog',
  imports: [AnswerModeComponent, IconButtonComponent, IconComponent, MomentPipe],
  host: { class: 'qx-dialog', '[class.short]': 'isShort' },
  templateUrl: './knowledge-detail-dialog.html',
  styleUrl: './knowledge-detail-dialog.css',
})
export class KnowledgeDetailDialogComponent {
  protected readonly counted = counted;
  protected readonly item = inject<KnowledgeDocumentText>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<KnowledgeEditResult>>(DialogRef);
  private readonly store = inject(KnowledgeStore);
  private readonly toasts = inject(ToastService);

  protected readonly editing = signal(false);
  protected readonly replacing = signal(false);
  protected readonly form = signal(this.initialForm());

  /** A new file closes the dialog, and would take them along. */
  protected readonly hasChanges = computed(
    () => JSON.stringify(this.form()) !== JSON.stringify(this.initialForm()),
  );

  protected readonly source = statusText(this.item.source);
  protected readonly pieces = textPieces(wholeText(this.item.content));
  /** Whether the text takes no more room than the form. */
  protected readonly isShort =
    this.item.content.length < 1000 && this.item.content.split('\n').length < 14;
  protected readonly canReplaceFile = this.item.source === 'file';

  protected startEdit(): void {
    this.form.set(this.initialForm());
    this.editing.set(true);
  }

  protected set(changes: Partial<ReturnType<typeof this.initialForm>>): void {
    this.form.update((form) => ({ ...form, ...changes }));
  }

  protected canSave(): boolean {
    return this.form().title.trim() !== '' && !this.replacing();
  }

  protected save(): void {
    if (!this.canSave()) return;
    const { title, tags, ...mode } = this.form();
    this.close({ title: title.trim(), tags: readTags(tags), ...mode });
  }

  protected close(result?: KnowledgeEditResult): void {
    this.dialog.close(result);
  }

  protected async replaceFile(): Promise<void> {
    if (this.replacing() || this.hasChanges()) return;
    const [path] = await this.store.selectFiles().catch(() => []);
    if (path === undefined || this.replacing() || this.hasChanges()) return;
    await this.toasts.once(this.replacing, 'Could not replace the file', async () => {
      await this.store.replaceFile(this.item.id, path);
      this.toasts.success('File replaced', 'The item was re-read, re-chunked and indexed again.');
      this.close();
    });
  }

  private initialForm() {
    const { title, tags, enhanceWithAi, verbatimPassageLimit } = this.item;
    return { title, tags: tags.join(', '), enhanceWithAi, verbatimPassageLimit };
  }
}
