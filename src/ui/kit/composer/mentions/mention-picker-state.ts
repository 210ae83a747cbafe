import { computed, signal } from '@angular/core';

import {
  type MentionItem,
  type MentionKind,
  type MentionRef,
  isSameItem,
} from '#shared/records/mention';

import type { MentionReferenceService } from './mention-reference-service';
import {
  type MentionTrigger,
  findMentionTrigger,
  insertMention,
  rankMentionCandidates,
} from './mention-trigger';

const MOST_CANDIDATES = 8;
const NONE: readonly MentionItem[] = [];

/** The keys' way into the menu on screen. */
export interface MentionMenu {
  move(step: 1 | -1): void;
  /** Chooses the active row; false when there is none. */
  commit(): boolean;
}

/**
 * The "@" references of one prompt field. The field calls `follow` after every input, key release and
 * click, gives its key presses to `handleKeydown` first, and shows the menu while `open`.
 */
export class MentionPickerState {
  private readonly state = {
    open: signal(false),
    candidates: signal(NONE),
    query: signal(''),
    loading: signal(false),
    text: signal(''),
    /** With those whose names left the text: undo and paste bring them back. */
    chosen: signal<readonly MentionRef[]>([]),
  };
  private trigger: MentionTrigger | undefined;
  /** Where the "@" stands whose menu the user sent away. */
  private dismissed: number | undefined;
  private catalogue = NONE;
  /** Counts up, so that a catalogue that comes late changes nothing. */
  private sequence = 0;

  readonly open = this.state.open.asReadonly();
  readonly candidates = this.state.candidates.asReadonly();
  readonly query = this.state.query.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  /** The references whose names stand in the text. */
  readonly refs = computed(() => this.service.reconcile(this.state.text(), this.state.chosen()), {
    equal: isSameList,
  });

  constructor(
    private readonly service: MentionReferenceService,
    /** The kinds that can be named; nothing for all. */
    readonly kindScope: () => readonly MentionKind[] | null | undefined,
    /** Puts a text and a caret into the field. */
    private readonly write: (text: string, caret: number) => void,
  ) {}

  /** A selection is no place for a reference, nor is a field without focus. */
  follow(field: HTMLTextAreaElement): void {
    const { value, selectionStart, selectionEnd } = field;
    const isCaret = selectionStart === selectionEnd && document.activeElement === field;
    void this.sync(value, isCaret ? selectionEnd : -1);
  }

  async sync(text: string, caret: number): Promise<void> {
    this.state.text.set(text);
    const trigger = findMentionTrigger(text, caret);
    if (trigger?.start !== this.dismissed) this.dismissed = undefined;
    if (!trigger || this.dismissed !== undefined) return this.close();
    this.trigger = trigger;
    this.state.query.set(trigger.text);
    this.state.open.set(true);

    const call = ++this.sequence;
    if (this.catalogue.length === 0) {
      this.state.loading.set(true);
      const catalogue = await this.service.catalog(this.kindScope());
      // A newer call goes on waiting.
      if (call !== this.sequence) return;
      this.catalogue = catalogue;
      this.state.loading.set(false);
    }
    this.state.candidates.set(rankMentionCandidates(this.catalogue, trigger.text, MOST_CANDIDATES));
  }

  /** Answers whether the menu used the key, which then has no other effect. */
  handleKeydown(event: KeyboardEvent, menu: MentionMenu | undefined): boolean {
    if (!this.open() || event.isComposing) return false;
    const isUsed = this.useKey(event.key, menu);
    if (isUsed) event.preventDefault();
    return isUsed;
  }

  /** Names the item in the text, the current one of the field, in place of what was typed. */
  choose(text: string, item: MentionItem): void {
    const { trigger } = this;
    this.close();
    if (!trigger) return;
    const label = `@${item.title}`;
    this.state.chosen.update((refs) => [...refs, { kind: item.kind, id: item.id, label }]);
    const written = insertMention(text, trigger, label);
    this.state.text.set(written.text);
    this.write(written.text, written.caret);
  }

  /** Forgets the reference and answers the text without its name. */
  remove(text: string, ref: MentionRef): string {
    this.state.chosen.update((refs) => refs.filter((other) => !isSameItem(other, ref)));
    const others = this.refs().map(({ label }) => label);
    this.state.text.set(withoutLabel(text, ref.label, others));
    return this.state.text();
  }

  close(): void {
    this.sequence++;
    this.trigger = undefined;
    this.state.open.set(false);
    this.state.candidates.set(NONE);
    this.state.query.set('');
  }

  /** Call it once the prompt is sent: the next one starts with a fresh catalogue. */
  reset(): void {
    this.catalogue = NONE;
    this.dismissed = undefined;
    this.service.invalidate();
    this.state.chosen.set([]);
    this.close();
  }

  /** The text for the agent, with what its references stand for. */
  expand(text: string): Promise<string> {
    return this.service.expand(text, this.state.chosen());
  }

  private useKey(key: string, menu: MentionMenu | undefined): boolean {
    switch (key) {
      case 'ArrowDown':
      case 'ArrowUp':
        menu?.move(key === 'ArrowDown' ? 1 : -1);
        return true;
      case 'Enter':
      case 'Tab':
        return this.candidates().length > 0 && menu?.commit() === true;
      case 'Escape':
        this.dismissed = this.trigger?.start;
        this.close();
        return true;
      default:
        return false;
    }
  }
}

function isSameList(one: readonly MentionRef[], other: readonly MentionRef[]): boolean {
  return one.length === other.length && one.every((ref, index) => ref === other[index]);
}

/** Takes the label out with the space after it. Longer labels that begin alike stay whole. */
function withoutLabel(text: string, label: string, others: readonly string[]): string {
  const endings = others
    .filter((other) => other.length > label.length && other.startsWith(label))
    .map((other) => other.slice(label.length));
  return text.split(label).reduce((before, after) => {
    if (endings.some((ending) => after.startsWith(ending))) return before + label + after;
    return before + after.replace(/^ /, '');
  });
}
