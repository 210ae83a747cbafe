/*
 * Shows a button for saved prompts and, when `files` isn't null, one for attaching files. The
 * attach button clicks a hidden file input, whose change event hands the input to `pick` of
 * `PromptFiles`; while that reads, `isReading` swaps the paperclip for a loader. A saved prompt
 * takes another way: the dialog closes with it, and `promptChosen` passes it to the parent, which
 * decides what to do with it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';

import { IconComponent } from '../icon/icon';
import { LoaderComponent } from '../small/loader';
import type { PromptFiles } from './attachments/prompt-files';
import { PromptManagerDialogComponent } from './prompts/prompt-manager-dialog';
import type { SavedPrompt } from './prompts/saved-prompt';

/** Brings saved prompts and files into a prompt. */
@Component({
  selector: 'qx-composer-tools',
  imports: [IconComponent, LoaderComponent],
  template: `
    <button
      type="button"
      title="Choose a saved prompt"
      [class]="look()"
      [attr.aria-label]="compact() ? 'Choose a saved prompt' : null"
      [disabled]="disabled()"
      (click)="openSavedPrompts()"
    >
      <qx-icon name="bookmark" [size]="iconSize()" />
      @if (!compact()) {
        <span>Prompts</span>
      }
    </button>
    @if (files(); as files) {
      <button
        type="button"
        title="Attach files. You can also drop or paste them."
        [class]="look()"
        [attr.aria-label]="compact() ? 'Attach files. You can also drop or paste them.' : null"
        [disabled]="disabled()"
        (click)="picker.click()"
      >
        @if (files.isReading()) {
          <qx-loader label="Reading files" [size]="iconSize()" />
        } @else {
          <qx-icon name="paperclip" [size]="iconSize()" />
        }
        @if (!compact()) {
          <span>Attach</span>
        }
      </button>
      <input #picker type="file" multiple hidden (change)="files.pick(picker)" />
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      align-items: center;
      gap: 2px;
    }

    /* The composer is the container. */
    @container (width < 24rem) {
      .qx-button span {
        position: absolute;
        clip-path: inset(50%);
      }
    }
  `,
})
export class ComposerToolsComponent {
  private readonly dialog = inject(Dialog);

  /** None where the prompt takes no files. */
  readonly files = input.required<PromptFiles | null>();
  /**
   * Has to be bound to a boolean: unlike `compact`, it has no transform that turns a bare
   * attribute into true.
   */
  readonly disabled = input(false);
  /** Icons alone. */
  readonly compact = input(false, { transform: booleanAttribute });
  readonly promptChosen = output<SavedPrompt>();

  protected readonly iconSize = computed(() => (this.compact() ? 14 : 15));
  /**
   * The compact look has no text in its buttons, so the template then names them by `aria-label`.
   * Otherwise the span is the name, and a narrow container clips it instead of hiding it, which
   * keeps it readable for screen readers.
   */
  protected readonly look = computed(() =>
    this.compact()
      ? 'qx-icon-button qx-icon-button-small'
      : 'qx-button qx-button-ghost qx-button-small',
  );

  protected openSavedPrompts(): void {
    const library = this.dialog.open<SavedPrompt>(PromptManagerDialogComponent, {
      ariaLabel: 'Saved prompts',
    });
    // Dismissing the dialog, as with Escape, closes it without a result, and nothing is emitted.
    // The stream completes when the dialog closes, so the subscription needs no cleanup.
    library.closed.subscribe((prompt) => {
      if (prompt) this.promptChosen.emit(prompt);
    });
  }
}
