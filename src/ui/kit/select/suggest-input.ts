/*
 * Offers suggestions below a text field while leaving the text itself free: each keystroke goes
 * into the value, and a picked suggestion replaces it. Typing, clicking and the arrow keys all
 * open the panel through one method, which sets the filter and drops the active option. The focus
 * stays in the input throughout, with the active option announced by id. Leaving the field closes
 * the panel, but pressing an option doesn't, since the list keeps that press from moving the
 * focus.
 */
import {
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  input,
  model,
  signal,
  viewChild,
} from '@angular/core';

import { FloatingPanelDirective } from '../menu/floating-panel';
import type { PanelPlace } from '../menu/panel-place';
import { OptionListComponent } from './option-list';
import { normalise } from './option-runs';
import { panelPlacement } from './panel-placement';
import type { SelectOption } from './select-option';

let instances = 0;

/** A line of text, with suggestions. Anything else can be typed too. */
@Component({
  selector: 'qx-suggest-input',
  imports: [FloatingPanelDirective, OptionListComponent],
  template: `
    <input
      #line
      class="qx-input"
      role="combobox"
      aria-autocomplete="list"
      autocomplete="off"
      spellcheck="false"
      [id]="inputId()"
      [placeholder]="placeholder()"
      [attr.aria-label]="ariaLabel() || null"
      [attr.aria-expanded]="panel().isOpen()"
      [attr.aria-controls]="panel().isOpen() ? listId() : null"
      [attr.aria-activedescendant]="panel().isOpen() && active() >= 0 ? listId() + active() : null"
      [attr.aria-required]="required() || null"
      [attr.aria-invalid]="invalid() || null"
      [attr.aria-describedby]="describedBy() || null"
      [disabled]="disabled()"
      [readOnly]="readOnly()"
      [value]="shown()"
      (input)="onInput(line)"
      (click)="open('')"
      (blur)="panel().close()"
      (keydown)="onKey($event)"
    />
    <ng-template [qxFloatingPanel]="line" [place]="place" passive>
      <div class="qx-popover">
        <qx-option-list
          [id]="listId()"
          [attr.aria-label]="'Suggestions for ' + name()"
          [idPrefix]="listId()"
          [options]="matches()"
          [value]="value()"
          [(active)]="active"
          (picked)="pick($event)"
        />
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }

    .qx-popover {
      display: flex;
      flex: 1;
      flex-direction: column;
      padding: 0;
      overflow: hidden;
    }
  `,
})
export class SuggestInputComponent {
  /**
   * Holds either the typed text or the `value` of a picked suggestion, so it need not match any
   * entry.
   */
  readonly value = model('');
  readonly suggestions = input<readonly SelectOption<string>[]>([]);
  readonly placeholder = input('');
  readonly inputId = input(`qx-suggest-${++instances}`);
  readonly ariaLabel = input('');
  /** Of the field, where its label stands elsewhere. */
  readonly label = input('');
  readonly describedBy = input('');
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly readOnly = input(false, { transform: booleanAttribute });
  readonly required = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });

  protected readonly panel = viewChild.required(FloatingPanelDirective);
  private readonly line = viewChild.required<ElementRef<HTMLInputElement>>('line');

  protected readonly active = signal(-1);
  /** Opened without typing, the list shows all that there is. */
  private readonly query = signal('');
  /**
   * The option ids are this and a position: input "qx-suggest-1" gives "options-qx-suggest-1-3"
   * for the fourth suggestion.
   */
  protected readonly listId = computed(() => `options-${this.inputId()}-`);
  protected readonly name = computed(() => this.label() || this.ariaLabel());
  /**
   * A value that belongs to a suggestion shows as its label; any other text shows as it is.
   */
  protected readonly shown = computed(
    () => this.suggestions().find(({ value }) => value === this.value())?.label ?? this.value(),
  );
  /**
   * Positions are given before filtering, so ids and the active option refer to the full list. An
   * empty query is contained in every label and so keeps them all. Unlike in the select, only the
   * label is searched.
   */
  protected readonly matches = computed(() => {
    const query = normalise(this.query());
    return this.suggestions()
      .map((option, index) => ({ option, index }))
      .filter(({ option }) => normalise(option.label).includes(query));
  });

  protected readonly place = (trigger: DOMRect): PanelPlace => ({
    ...panelPlacement(trigger, window.innerHeight),
    width: Math.round(trigger.width),
  });

  protected onInput({ value }: HTMLInputElement): void {
    this.value.set(value);
    this.open(value);
  }

  /**
   * The query is set first, because the matches are computed from it. Dropping the active option
   * means that Enter after typing keeps the text until an arrow key has chosen something.
   */
  protected open(query: string): void {
    this.query.set(query);
    this.active.set(-1);
    if (this.matches().length === 0) this.panel().close();
    else if (!this.readOnly() && !this.disabled()) this.panel().open();
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.isComposing || event.ctrlKey || event.metaKey) return;
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      // Opens with all suggestions and none active, so the move that follows lands on the first or
      // the last one.
      if (!this.panel().isOpen()) this.open('');
      this.move(event.key === 'ArrowDown' ? 1 : -1);
    }
    const active = this.matches().find(({ index }) => index === this.active());
    // Without an active option, Enter keeps its usual effect, such as submitting a form. Arrow
    // keys leave here too.
    if (event.key !== 'Enter' || !this.panel().isOpen() || !active) return;
    event.preventDefault();
    this.pick(active.option);
  }

  protected pick({ value }: SelectOption<string>): void {
    this.value.set(value);
    this.panel().close();
    this.line().nativeElement.focus({ preventScroll: true });
  }

  /**
   * Wraps at both ends: with 3 matches, a step down from 2 gives 3 % 3 = 0, and a step up from 0
   * gives -1, which `at` reads as the last. With no matches the remainder is NaN, `at` finds
   * nothing, and the result is -1.
   */
  private move(step: 1 | -1): void {
    const matches = this.matches();
    const here = matches.findIndex(({ index }) => index === this.active());
    // With nothing active, a step up would start from -1 and reach -2, the last but one. Starting
    // from 0 makes it the last.
    const from = here === -1 && step === -1 ? 0 : here;
    this.active.set(matches.at((from + step) % matches.length)?.index ?? -1);
  }
}
