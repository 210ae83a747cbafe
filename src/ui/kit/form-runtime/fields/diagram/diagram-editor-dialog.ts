/*
 * Edits the source of a diagram on a copy, so the field sees nothing until the dialog closes. The
 * config is read once from the injected field, and the link, the markdown and the drawing all
 * follow the source signal. Saving closes with a new value, cancelling with none.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import {
  DIAGRAM_LANGUAGES,
  diagramConfig,
  diagramLink,
  diagramObject,
  diagramSource,
  diagramValue,
  isDiagramIncluded,
} from '#shared/forms/diagram';

import { ToastService } from '../../../../services/toast';
import { IconComponent } from '../../../icon/icon';
import { IconButtonComponent } from '../../../icon/icon-button';
import { copyToClipboard } from '../../../small/clipboard';
import type { FieldSettings } from '../../field-settings';
import { createMermaidDrawing } from './mermaid-drawing';

export interface DiagramEditorData {
  readonly field: FieldSettings;
  readonly value: unknown;
}

/** The source of a diagram beside its drawing. Closes with the new value of the field. */
@Component({
  selector: 'qx-diagram-editor-dialog',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './diagram-editor-dialog.html',
  styleUrl: './diagram-editor-dialog.css',
})
export class DiagramEditorDialogComponent {
  private readonly dialog = inject<DialogRef<string>>(DialogRef);
  private readonly toasts = inject(ToastService);
  protected readonly data = inject<DiagramEditorData>(DIALOG_DATA);

  /**
   * Taken once from the field; the initializers below use it, so it has to stand after data and
   * before them.
   */
  private readonly config = diagramConfig(this.data.field);
  protected readonly language = DIAGRAM_LANGUAGES[this.config.engine];
  protected readonly isDrawnHere = this.config.engine === 'mermaid';
  protected readonly placeholder =
    diagramSource(this.data.field.defaultValue) || this.language.example;

  protected readonly source = signal(diagramSource(this.data.value));
  protected readonly hasSource = computed(() => this.source().trim() !== '');
  protected readonly link = computed(() => diagramLink(this.config, this.source()));
  /**
   * Empty when no diagram object comes of the source, and then copyMarkdown does nothing.
   */
  protected readonly markdown = computed(
    () => diagramObject(this.data.field, this.source())?.markdown ?? '',
  );
  /**
   * Has to be created in an initializer, since it injects a service and starts an effect. Other
   * engines pass an empty text, which yields an empty drawing.
   */
  private readonly preview = createMermaidDrawing(() => (this.isDrawnHere ? this.source() : ''));
  protected readonly drawing = this.preview.drawing;

  protected refreshPreview(): void {
    // Draws the same source again, which also retries loading the renderer after a failed load.
    this.preview.refresh();
  }

  protected async copyMarkdown(): Promise<void> {
    if (!this.markdown()) return;
    if (await copyToClipboard(this.markdown())) {
      this.toasts.success('Copied', 'Markdown embed copied to clipboard.');
    } else {
      this.toasts.error('Copy Failed', 'Could not access the clipboard.');
    }
  }

  protected save(): void {
    // Only the source is edited here, so whether the diagram is included is carried over from the
    // old value.
    this.dialog.close(diagramValue(this.source(), isDiagramIncluded(this.data.value)));
  }

  protected cancel(): void {
    this.dialog.close();
  }
}
