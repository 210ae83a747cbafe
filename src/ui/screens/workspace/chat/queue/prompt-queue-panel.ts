/*
 * Shows the prompts that wait for the agent and lets the user edit, send, or remove them. The
 * queue belongs to the parent: it comes in through inputs, each wish goes out through an output,
 * and the list changes when new prompts are passed in. What this component holds itself is whether
 * it is unfolded and a draft of the one entry being edited. startEdit copies an entry into that
 * draft, saveEdit emits it, and cancelEdit empties it.
 */
import {
  Component,
  type ElementRef,
  computed,
  effect,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';

import { AttachmentChipsComponent } from '../../../../kit/composer/attachments/attachment-chips';
import {
  type ComposerAttachment,
  fromWireAttachment,
  toWireAttachment,
} from '../../../../kit/composer/attachments/composer-attachment';
import { IconComponent } from '../../../../kit/icon/icon';
import type { QueuePause, QueuedPrompt } from '../vibe-chat';

/**
 * Keyed by QueuePause, so a new reason does not compile until it has its sentence here.
 */
const PAUSES: Readonly<Record<QueuePause, string>> = {
  cancelled: 'Paused — you cancelled the run.',
  failed: 'Paused — the last run failed.',
  reopened: 'Paused — kept from when this workspace was last open.',
  project_build: 'Waiting — these run when the project build pauses or finishes.',
};

/** The prompts that wait for the agent. It only tells what the user wants with them. */
@Component({
  selector: 'qx-prompt-queue-panel',
  imports: [AttachmentChipsComponent, IconComponent],
  templateUrl: './prompt-queue-panel.html',
  styleUrl: './prompt-queue-panel.css',
})
export class PromptQueuePanelComponent {
  /** The next one first. */
  readonly prompts = input<readonly QueuedPrompt[]>([]);
  readonly busy = input(false);
  readonly paused = input<QueuePause | null>(null);

  readonly sendNow = output<string>();
  readonly remove = output<string>();
  readonly edited = output<Pick<QueuedPrompt, 'id' | 'text' | 'attachments'>>();
  readonly resume = output();
  readonly clearAll = output();

  private readonly field = viewChild<ElementRef<HTMLTextAreaElement>>('field');
  protected readonly expanded = signal(false);
  protected readonly editingId = signal<string | null>(null);
  protected readonly draft = signal('');
  protected readonly draftAttachments = signal<readonly ComposerAttachment[]>([]);
  /**
   * A file without text is enough, but spaces alone are not.
   */
  protected readonly editInvalid = computed(
    () => this.draft().trim() === '' && this.draftAttachments().length === 0,
  );
  /**
   * A pause outranks a run at work: with 'failed' and busy both set, the note tells of the
   * failure.
   */
  protected readonly note = computed(() => {
    const paused = this.paused();
    if (paused) return PAUSES[paused];
    return this.busy() ? 'Next after the current run' : '';
  });

  constructor() {
    // The query is a signal, so this runs when the textarea appears, not at each key typed.
    effect(() => this.field()?.nativeElement.focus());
  }

  protected summaryOf({ text, attachments }: QueuedPrompt): string {
    // "Fix\n  it" becomes "Fix it"; blank text with two files becomes "a.png, b.png".
    return text.trim().replace(/\s+/g, ' ') || attachments.map(({ name }) => name).join(', ');
  }

  protected toggle(): void {
    this.expanded.update((expanded) => !expanded);
    // Folding the panel drops an unsaved draft.
    if (!this.expanded()) this.cancelEdit();
  }

  protected startEdit({ id, text, attachments }: QueuedPrompt): void {
    this.expanded.set(true);
    this.editingId.set(id);
    this.draft.set(text);
    this.draftAttachments.set(attachments.map(fromWireAttachment));
  }

  protected cancelEdit(): void {
    this.editingId.set(null);
    this.draft.set('');
    this.draftAttachments.set([]);
  }

  protected removeDraftAttachment({ id }: ComposerAttachment): void {
    this.draftAttachments.update((files) => files.filter((file) => file.id !== id));
  }

  protected saveEdit(): void {
    const id = this.editingId();
    if (!id || this.editInvalid()) return;
    const attachments = this.draftAttachments().map(toWireAttachment);
    // The text is read from the draft here, so cancelEdit has to come after.
    this.edited.emit({ id, text: this.draft().trim(), attachments });
    this.cancelEdit();
  }

  protected onSendNow(id: string): void {
    // An open edit blocks sending for other entries too, not just for the edited one.
    if (!this.editingId()) this.sendNow.emit(id);
  }

  protected onRemove(id: string): void {
    // A draft of another entry survives the removal.
    if (this.editingId() === id) this.cancelEdit();
    this.remove.emit(id);
  }
}
