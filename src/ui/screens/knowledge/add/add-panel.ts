import { Component, ElementRef, inject, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { FileIconComponent } from '../../../kit/icon/file-icon';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { AnswerModeComponent } from '../answer-mode';
import { EmbeddingModels, MANY_MODELS } from '../embedding-models';
import { NewDocuments } from './new-documents';

/** Where the user attaches files and says how they are to be taken in. */
@Component({
  selector: 'qx-add-panel',
  imports: [
    AnswerModeComponent,
    FieldErrorComponent,
    FileIconComponent,
    IconButtonComponent,
    IconComponent,
    RouterLink,
    SelectComponent,
  ],
  host: {
    role: 'region',
    'aria-labelledby': 'add-knowledge',
    '(keydown.escape)': 'leave()',
  },
  templateUrl: './add-panel.html',
  styleUrls: ['../side-panel.css', './add-panel.css'],
})
export class AddPanelComponent {
  protected readonly additions = inject(NewDocuments);
  protected readonly models = inject(EmbeddingModels);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly save = output();
  readonly closed = output();

  protected readonly many = MANY_MODELS;

  /** To what comes next: the button that saves, or the one that attaches files. */
  focus(): void {
    const next = this.additions.canSave() ? '.save' : '.browse, .remove, input';
    this.element.querySelector<HTMLElement>(next)?.focus();
  }

  /** Nobody loses by one key what is filled in. */
  protected leave(): void {
    if (this.additions.isEmpty()) this.closed.emit();
  }

  protected nameOf(path: string): string {
    return path.split(/[\\/]/).at(-1) ?? path;
  }
}
