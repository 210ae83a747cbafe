/*
 * Holds the form for one note beside the list of stored notes, and leaves storing and deleting to
 * the parent through its outputs. submit() emits the draft and remembers it; the form is cleared
 * when the memories input brings a note with the same title and content. Editing puts a stored
 * note into the same draft, with its id, so new and old notes take one path.
 */
import {
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';

import type { MemoryKind, VibeMemory } from '#shared/records/chat-coding';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ConfirmService } from '../../../../kit/confirm/confirm';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import type { MemoryDraft } from '../vibe-chat';

const KINDS: readonly SelectOption<MemoryKind>[] = [
  { value: 'fact', label: 'Fact' },
  { value: 'decision', label: 'Decision' },
  { value: 'preference', label: 'Preference' },
  { value: 'summary', label: 'Summary' },
];

/**
 * Shared by every reset. change() makes a copy before it alters anything, so this object stays
 * blank.
 */
const NEW = { id: undefined, title: '', content: '', kind: 'fact', pinned: true } as const;

/** The lasting notes that the agent reads before each prompt. */
@Component({
  selector: 'qx-memory-panel',
  imports: [IconButtonComponent, IconComponent, SelectComponent],
  templateUrl: './memory-panel.html',
  styleUrl: './memory-panel.css',
})
export class MemoryPanelComponent {
  readonly memories = input<readonly VibeMemory[]>([]);

  readonly refresh = output();
  readonly save = output<MemoryDraft>();
  readonly remove = output<string>();
  readonly leave = output();

  private readonly confirmService = inject(ConfirmService);
  protected readonly kinds = KINDS;
  protected readonly draft = signal<MemoryDraft>(NEW);
  protected readonly isIncomplete = computed(
    () => !this.draft().title.trim() || !this.draft().content.trim(),
  );
  /** On its way to the list. */
  private sent: MemoryDraft | undefined;

  constructor() {
    // A note that could not be stored stays in the form.
    effect(() => {
      // With nothing sent, the title is compared to undefined and no note matches, so a renewed
      // list does not wipe what is being typed. The sent text is trimmed first: ' Tea ' matches a
      // stored 'Tea'.
      const isStored = this.memories().some(
        ({ title, content }) =>
          title === this.sent?.title.trim() && content === this.sent.content.trim(),
      );
      // Only new memories may run this effect again, whatever reset() comes to read.
      if (isStored) untracked(() => this.reset());
    });
  }

  protected change(change: Partial<MemoryDraft>): void {
    this.draft.update((draft) => ({ ...draft, ...change }));
  }

  protected edit({ id, title, content, kind, pinned }: VibeMemory): void {
    this.draft.set({ id, title, content, kind, pinned });
  }

  protected reset(): void {
    this.sent = undefined;
    this.draft.set(NEW);
  }

  protected submit(): void {
    if (this.isIncomplete()) return;
    // A plain field and no signal, so setting it does not run the effect: the comparison waits for
    // the next list.
    this.sent = this.draft();
    this.save.emit(this.sent);
  }

  protected labelOf(kind: MemoryKind): string {
    return KINDS.find(({ value }) => value === kind)?.label ?? kind;
  }

  protected async drop({ id, title }: VibeMemory): Promise<void> {
    const isSure = await this.confirmService.confirm({
      title: `Delete "${title}"?`,
      message: 'The agent will no longer know of it.',
      confirmText: 'Delete',
      danger: true,
    });
    if (!isSure) return;
    // Otherwise the form could still send a draft with the id of the deleted note. A draft of
    // another note is kept.
    if (this.draft().id === id) this.reset();
    this.remove.emit(id);
  }
}
