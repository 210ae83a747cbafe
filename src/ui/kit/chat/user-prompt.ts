/*
 * Shows a prompt with its attachments and, when there is text, the tools to copy or keep it. Two
 * measures are taken from the text: a long prompt is folded until the user opens it, and a short
 * one gets a class on the host for the stylesheet. Between them lies a middle range with neither,
 * such as a prompt of five short lines. Saving hands the text to the prompt manager dialog, which
 * does the rest.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, input, signal } from '@angular/core';

import type { Attachment } from '#shared/records/attachment';

import {
  type PromptManagerData,
  PromptManagerDialogComponent,
} from '../composer/prompts/prompt-manager-dialog';
import { DEFAULT_CATEGORY } from '../composer/prompts/saved-prompt';
import { IconComponent } from '../icon/icon';
import { UserAvatarComponent } from '../user-avatar/user-avatar';
import { AttachmentTilesComponent } from './attachment-tiles';
import { CopyTextComponent } from './copy-text';

/** Longer prompts are folded: they often hold whole files. */
const MOST_LINES = 12;
/**
 * Catches text with few line breaks, which the count of lines would miss.
 */
const MOST_CHARS = 900;
/** Up to here a prompt may stay in sight while its answer is read. */
const SHORT = { lines: 3, chars: 160 };

/** What the user has written. */
@Component({
  selector: 'qx-user-prompt',
  imports: [AttachmentTilesComponent, CopyTextComponent, IconComponent, UserAvatarComponent],
  template: `
    <qx-user-avatar />
    <div class="content">
      @if (attachments(); as attachments) {
        <qx-attachment-tiles [attachments]="attachments" />
      }
      @if (text(); as text) {
        <p class="text" dir="auto" [class.folded]="isLong() && !isOpen()">{{ text }}</p>
        @if (isLong()) {
          <button type="button" class="more" (click)="isOpen.set(!isOpen())">
            {{ isOpen() ? 'Show less' : 'Show all' }}
          </button>
        }
      }
    </div>
    @if (text(); as text) {
      <div class="tools">
        <qx-copy-text [text]="text" what="prompt" />
        <button
          type="button"
          class="qx-button qx-button-ghost qx-button-small"
          title="Keep this prompt for other times"
          (click)="save(text)"
        >
          <qx-icon name="bookmark" [size]="13" />
          Save Prompt
        </button>
      </div>
    }
  `,
  styleUrl: './user-prompt.css',
  host: { '[class.short]': 'isShort()' },
})
export class UserPromptComponent {
  private readonly dialog = inject(Dialog);

  readonly text = input.required<string>();
  readonly attachments = input<readonly Attachment[]>();
  /** Where the prompt is kept when the user saves it. */
  readonly category = input(DEFAULT_CATEGORY);

  /**
   * Matters only for a long prompt, as the template asks isLong first.
   */
  protected readonly isOpen = signal(false);
  /**
   * Both limits are inclusive: 160 characters in 3 lines are still short. Lines are counted by
   * line breaks, not as they wrap on the screen. An attachments list, even an empty one, rules it
   * out.
   */
  protected readonly isShort = computed(
    () =>
      !this.attachments() &&
      this.text().length <= SHORT.chars &&
      this.text().split('\n').length <= SHORT.lines,
  );
  /**
   * One limit exceeded is enough: 12 lines with 900 characters stay unfolded, a 13th line folds
   * them. The split stops at 13 pieces, which is enough to tell, so a whole file is not cut into
   * thousands of strings.
   */
  protected readonly isLong = computed(
    () =>
      this.text().length > MOST_CHARS ||
      this.text().split('\n', MOST_LINES + 1).length > MOST_LINES,
  );

  /**
   * Stores nothing yet: the dialog starts in create mode, filled with the whole prompt, also when
   * it is folded on the page, and with the category of this place.
   */
  protected save(initialContent: string): void {
    const data: PromptManagerData = {
      mode: 'create',
      initialContent,
      initialCategory: this.category(),
    };
    this.dialog.open(PromptManagerDialogComponent, { data, ariaLabel: 'Saved prompts' });
  }
}
