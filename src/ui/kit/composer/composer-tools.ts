import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, input, output } from '@angular/core';

import { IconComponent } from '../icon/icon';
import { LoaderComponent } from '../small/loader';
import { PromptManagerDialogComponent } from './prompts/prompt-manager-dialog';
import type { SavedPrompt } from './prompts/saved-prompt';

/** From here on the counter warns. */
const LONG_TEXT = 10_000;

/** Counts the text of a prompt, and brings in saved prompts and files. */
@Component({
  selector: 'qx-composer-tools',
  imports: [IconComponent, LoaderComponent],
  template: `
    <span class="counter" [class.is-long]="isLong()"
      >{{ length().toLocaleString('en') }} / 12,000</span
    >
    <button
      type="button"
      class="qx-button qx-button-ghost qx-button-small"
      title="Choose a saved prompt"
      (click)="openPromptManager()"
    >
      <qx-icon name="book" [size]="15" />
      <span>Prompts</span>
    </button>
    @if (takesFiles()) {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small"
        title="Attach files. You can also drop or paste them."
        (click)="picker.click()"
      >
        @if (reading()) {
          <qx-loader label="Reading files" [size]="15" />
        } @else {
          <qx-icon name="paperclip" [size]="15" />
        }
        <span>Attach</span>
      </button>
      <input #picker type="file" multiple hidden (change)="pickFiles(picker)" />
    }
    <span class="qx-badge" title="The work runs on this computer.">
      <qx-icon name="monitor" [size]="13" />
      Local
    </span>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 0.125rem;
    }

    .counter {
      padding: 0 0.375rem;
      font-size: var(--qx-type-micro);
      font-variant-numeric: tabular-nums;
    }

    .counter.is-long {
      color: var(--qx-warning);
      font-weight: 600;
    }

    .qx-badge {
      margin: 0 0.25rem;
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

  /** Of the text, in characters. */
  readonly length = input.required<number>();
  readonly takesFiles = input(true);
  /** Files are on their way into the prompt. */
  readonly reading = input(false);
  readonly promptChosen = output<SavedPrompt>();
  readonly filesChosen = output<File[]>();

  protected readonly isLong = computed(() => this.length() > LONG_TEXT);

  protected openPromptManager(): void {
    const library = this.dialog.open<SavedPrompt>(PromptManagerDialogComponent, {
      ariaLabel: 'Saved prompts',
    });
    library.closed.subscribe((prompt) => {
      if (prompt) this.promptChosen.emit(prompt);
    });
  }

  protected pickFiles(picker: HTMLInputElement): void {
    this.filesChosen.emit([...(picker.files ?? [])]);
    // The same file can be chosen again.
    picker.value = '';
  }
}
