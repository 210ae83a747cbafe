import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import type { EmbeddingSelection, KnowledgeDocument } from '#shared/records/knowledge';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { type EmbeddingModels, MANY_MODELS } from '../embedding-models';

export interface IndexDialogData {
  readonly document: KnowledgeDocument;
  readonly models: EmbeddingModels;
}

/** Asks which model is to index a document. Closes with the choice, or with nothing. */
@Component({
  selector: 'qx-index-dialog',
  imports: [IconButtonComponent, IconComponent, SelectComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>{{ isIndexed ? 'Reindex document' : 'Index document' }}</h2>
        <p>
          Build a fresh search index for <strong>“{{ document.title }}”</strong>.
        </p>
      </div>
      <button qxIconButton="x" label="Close dialog" (click)="dialog.close()"></button>
    </header>
    <div class="qx-dialog-body">
      @if (document.index.indexError; as reason) {
        <p class="qx-note" [class]="isIndexed ? 'qx-tone-warning' : 'qx-tone-danger'">
          <qx-icon name="alert" [size]="15" />{{ reason }}
        </p>
      }
      @if (models.options().length > 0) {
        <div class="qx-field">
          <span class="qx-label">Embedding model</span>
          <qx-select
            ariaLabel="Embedding model"
            [searchable]="models.options().length > many"
            [options]="models.options()"
            [value]="model()"
            (valueChange)="model.set($event)"
          />
          <p class="qx-hint">
            The document’s current model is selected by default. Choose another model to rebuild its
            semantic index.
          </p>
        </div>
      } @else {
        <p class="qx-note qx-tone-warning">
          <qx-icon name="warning" [size]="15" />
          <span>
            <strong>No embedding model available</strong><br />
            Install one locally or classify a compatible remote Agent.
          </span>
        </p>
      }
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="dialog.close()">
        Cancel
      </button>
      <button type="button" class="qx-button qx-button-primary" (click)="confirm()">
        <qx-icon name="retry" [size]="15" />{{ isIndexed ? 'Reindex' : 'Index' }}
      </button>
    </footer>
  `,
  styles: `
    .qx-dialog-body {
      display: grid;
      gap: var(--qx-space-4);
    }
  `,
})
export class IndexDialogComponent {
  private readonly data = inject<IndexDialogData>(DIALOG_DATA);
  protected readonly dialog =
    inject<DialogRef<{ readonly selection?: EmbeddingSelection }>>(DialogRef);

  protected readonly document = this.data.document;
  protected readonly models = this.data.models;
  protected readonly many = MANY_MODELS;
  protected readonly isIndexed = this.document.index.status === 'indexed';
  protected readonly model = signal(this.models.modelFor(this.document));

  /** Without a choice the document's own model is used, or the one of the settings. */
  protected confirm(): void {
    const chosen = this.model();
    const selection = chosen && { providerId: chosen.providerId, model: chosen.model };
    this.dialog.close(selection ? { selection } : {});
  }
}
