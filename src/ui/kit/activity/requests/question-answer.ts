/*
 * Collects the answer to an agent's question from options, free text or both, and emits it without
 * the request's id. Selection and text are tied to that id, so they start empty with a new
 * question and survive an update of the same one. Keys pressed anywhere inside arrive at one
 * handler, which sends, picks an option or moves to the text field.
 */
import {
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  input,
  linkedSignal,
  output,
  viewChild,
} from '@angular/core';

import type { AgentQuestion } from '#shared/agent/requests';

import type { RequestAnswer } from '../../../services/agent-requests';
import { IconComponent } from '../../icon/icon';
import { moveFocus } from '../../menu/arrow-keys';

/** The choices that an agent offers, and room for an answer of one's own. */
@Component({
  selector: 'qx-question-answer',
  imports: [IconComponent],
  host: { '(keydown)': 'onKey($event)' },
  templateUrl: './question-answer.html',
  styleUrl: './request-answer.css',
})
export class QuestionAnswerComponent {
  readonly request = input.required<AgentQuestion>();
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly answered = output<Omit<RequestAnswer, 'requestId'>>();

  protected readonly moveFocus = moveFocus;
  private readonly field = viewChild<ElementRef<HTMLTextAreaElement>>('field');
  private readonly id = computed(() => this.request().id);
  /** The ids of the chosen options, in the order in which they were chosen. */
  protected readonly selected = linkedSignal<string, readonly string[]>({
    source: this.id,
    computation: () => [],
  });
  protected readonly text = linkedSignal({ source: this.id, computation: () => '' });
  /**
   * One option or some text is enough; blanks alone do not count.
   */
  protected readonly canSend = computed(
    () => !this.disabled() && (this.selected().length > 0 || this.text().trim() !== ''),
  );

  protected toggle(option: string): void {
    const isChosen = this.selected().includes(option);
    this.selected.update((chosen) => {
      if (isChosen) return chosen.filter((id) => id !== option);
      // Single choice replaces the earlier option, and choosing the same one again clears it.
      return this.request().multiSelect ? [...chosen, option] : [option];
    });
  }

  /** A double click on the only choice is the answer. */
  protected choose(option: string): void {
    if (this.request().multiSelect) return;
    // Set and not toggled, so the option is chosen whatever the clicks before have done to it.
    this.selected.set([option]);
    this.send();
  }

  protected send(): void {
    if (!this.canSend()) return;
    // Sends a copy of the choices, and undefined in place of an empty text.
    this.answered.emit({ choices: [...this.selected()], text: this.text().trim() || undefined });
  }

  protected skip(): void {
    if (!this.disabled()) this.answered.emit({ skipped: true });
  }

  protected onKey(event: KeyboardEvent): void {
    // Comes before the check for the text field, because the shortcut has to work from there too.
    if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault();
      this.send();
      return;
    }
    // In the field, digits and letters are plain typing.
    if (event.target instanceof HTMLTextAreaElement) return;
    // Key 1 is the option at index 0. With three options, key 5 finds none and goes on to the text
    // field like a letter.
    const option = /^[1-9]$/.test(event.key) && this.request().options[Number(event.key) - 1];
    if (option) {
      event.preventDefault();
      this.toggle(option.id);
    } else if (/^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey) {
      // Whoever starts to write means the field, and the letter lands there.
      this.field()?.nativeElement.focus();
    }
  }
}
