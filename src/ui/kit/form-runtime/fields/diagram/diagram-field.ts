/*
 * Shows a diagram field as a card with a small drawing, a state and a summary, all computed from
 * the field and its value. A click opens the editor dialog, and its result is set as the new
 * value, from which the card updates itself. A switch changes only whether the diagram is
 * included; it appears when the field is not required and there is a source.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import {
  DIAGRAM_LANGUAGES,
  diagramConfig,
  diagramSource,
  diagramValue,
  isDiagramIncluded,
} from '#shared/forms/diagram';

import { openDialog } from '../../../dialog/open-dialog';
import { IconComponent } from '../../../icon/icon';
import { FieldDirective } from '../../field-control';
import type { DiagramEditorData } from './diagram-editor-dialog';
import { createMermaidDrawing } from './mermaid-drawing';

/** A diagram in small. It opens its editor, and may be left out of the document. */
@Component({
  selector: 'qx-diagram-runtime-field',
  imports: [IconComponent],
  template: `
    <button
      type="button"
      class="card"
      [id]="control().id"
      [class.is-left-out]="!isIncluded()"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [attr.aria-label]="field().label + ': ' + state()"
      [disabled]="isLocked()"
      (click)="open()"
    >
      <span class="picture">
        @if (drawing().image) {
          <img [src]="drawing().image" alt="" />
        } @else {
          <qx-icon name="image" [size]="18" />
        }
      </span>
      <span class="text">
        <strong>{{ state() }}</strong>
        <span class="summary" [class.qx-mono]="hasSource()">{{ summary() }}</span>
      </span>
      <span class="qx-badge">{{ language().badge }}</span>
    </button>
    @if (!isRequired() && hasSource()) {
      <label class="qx-choice">
        <input
          type="checkbox"
          class="qx-switch"
          [checked]="isIncluded()"
          [disabled]="isLocked()"
          (change)="toggleIncluded($event)"
        />
        {{ isIncluded() ? 'Included in document' : 'Excluded from document' }}
      </label>
    }
  `,
  styleUrl: './diagram-field.css',
})
export class DiagramRuntimeFieldComponent extends FieldDirective {
  private readonly dialog = inject(Dialog);

  protected readonly language = computed(
    () => DIAGRAM_LANGUAGES[diagramConfig(this.field()).engine],
  );
  private readonly source = computed(() => diagramSource(this.value()));
  protected readonly hasSource = computed(() => this.source().trim() !== '');
  protected readonly isRequired = computed(() => this.field().required);
  /**
   * A required field counts as included whatever its value says.
   */
  protected readonly isIncluded = computed(
    () => this.isRequired() || isDiagramIncluded(this.value()),
  );
  protected readonly state = computed(() => (this.hasSource() ? 'Diagram ready' : 'Build diagram'));
  protected readonly summary = computed(() => {
    // Line breaks and indents shrink to single spaces, so "graph TD", a new line and "  A --> B"
    // read "graph TD A --> B". With no source the summary of the language stands in.
    const compactSource = this.source().replace(/\s+/g, ' ').trim();
    return compactSource.slice(0, 300) || this.language().summary;
  });
  /**
   * The field and the source are read inside the function, so the drawing follows both. For
   * engines other than mermaid the text is empty, the image stays empty and the card shows its
   * icon.
   */
  protected readonly drawing = createMermaidDrawing(() =>
    diagramConfig(this.field()).engine === 'mermaid' ? this.source() : '',
  ).drawing;

  protected async open(): Promise<void> {
    // Imported on the click, so the code of the editor is not needed to show the card.
    const { DiagramEditorDialogComponent } = await import('./diagram-editor-dialog');
    const data: DiagramEditorData = { field: this.field(), value: this.value() };
    const value = await openDialog<string>(this.dialog, DiagramEditorDialogComponent, {
      data,
      ariaLabel: `${this.field().label} diagram editor`,
      autoFocus: 'dialog',
    });
    // Cancelling gives undefined and leaves the value alone. The test is not for truth, so an
    // empty string would still be set.
    if (value !== undefined) this.set(value);
  }

  protected toggleIncluded(event: Event): void {
    event.stopPropagation();
    // isIncluded still holds the state before the click, so its opposite is the new one: included
    // now means false is stored.
    this.set(diagramValue(this.value(), !this.isIncluded()));
  }
}
