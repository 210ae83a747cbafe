import { Directive, signal, output } from '@angular/core';

/** Takes the files that the user drops on an element or pastes into it. */
@Directive({
  selector: '[qxFileIntake]',
  exportAs: 'qxFileIntake',
  host: {
    '(dragover)': 'onDragOver($event)',
    '(dragleave)': 'onDragLeave($event)',
    '(drop)': 'onDrop($event)',
    '(paste)': 'onPaste($event)',
  },
})
export class FileIntakeDirective {
  readonly files = output<File[]>({ alias: 'qxFileIntake' });
  private readonly over = signal(false);
  /** Files are being dragged over the element. */
  readonly isOver = this.over.asReadonly();

  protected onDragOver(event: DragEvent): void {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    this.over.set(true);
  }

  protected onDragLeave({ currentTarget, relatedTarget }: DragEvent): void {
    const isInside =
      currentTarget instanceof Node &&
      relatedTarget instanceof Node &&
      currentTarget.contains(relatedTarget);
    if (!isInside) this.over.set(false);
  }

  protected onDrop(event: DragEvent): void {
    this.over.set(false);
    this.take(event, event.dataTransfer);
  }

  protected onPaste(event: ClipboardEvent): void {
    // Office programs copy a picture along with formatted text: the text is meant.
    const types = event.clipboardData?.types ?? [];
    if (types.includes('text/plain') && types.includes('text/html')) return;
    this.take(event, event.clipboardData);
  }

  private take(event: Event, data: DataTransfer | null): void {
    const files = [...(data?.files ?? [])];
    if (files.length === 0) return;
    event.preventDefault();
    this.files.emit(files);
  }
}
