import { Component, type ElementRef, computed, signal, viewChild } from '@angular/core';

import { FloatingPanelDirective } from '../../../menu/floating-panel';
import type { PanelPlace } from '../../../menu/panel-place';
import { OptionListComponent } from '../../../select/option-list';
import { normalise } from '../../../select/option-runs';
import { panelPlacement } from '../../../select/panel-placement';
import type { SelectOption } from '../../../select/select-option';
import { FieldDirective } from '../../field-control';

/** A text, with suggestions. Anything else can be typed too. */
@Component({
  selector: 'qx-suggest-field',
  imports: [FloatingPanelDirective, OptionListComponent],
  template: `
    <input
      #line
      class="qx-input"
      role="combobox"
      aria-autocomplete="list"
      autocomplete="off"
      spellcheck="false"
      [id]="control().id"
      [placeholder]="placeholder()"
      [attr.aria-expanded]="panel().isOpen()"
      [attr.aria-controls]="panel().isOpen() ? listId() : null"
      [attr.aria-activedescendant]="panel().isOpen() && active() >= 0 ? listId() + active() : null"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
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
          [attr.aria-label]="'Suggestions for ' + field().label"
          [idPrefix]="listId()"
          [options]="matches()"
          [value]="text()"
          [(active)]="active"
          (picked)="pick($event)"
        />
      </div>
    </ng-template>
  `,
  styles: `
    .qx-popover {
      display: flex;
      flex: 1;
      flex-direction: column;
      padding: 0;
      overflow: hidden;
    }
  `,
})
export class SuggestFieldComponent extends FieldDirective {
  protected readonly panel = viewChild.required(FloatingPanelDirective);
  private readonly line = viewChild.required<ElementRef<HTMLInputElement>>('line');

  protected readonly active = signal(-1);
  /** Opened without typing, the list shows all that there is. */
  private readonly query = signal('');
  protected readonly listId = computed(() => `options-${this.control().id}-`);
  protected readonly placeholder = computed(
    () =>
      this.field().placeholder ||
      (this.field().type === 'autocomplete' ? 'Start typing…' : 'Search or select…'),
  );
  protected readonly shown = computed(
    () =>
      this.control()
        .choices()
        .find(({ value }) => value === this.text())?.label ?? this.text(),
  );
  protected readonly matches = computed(() => {
    const query = normalise(this.query());
    return this.control()
      .choices()
      .map((option, index) => ({ option, index }))
      .filter(({ option }) => normalise(option.label).includes(query));
  });

  protected readonly place = (trigger: DOMRect): PanelPlace => ({
    ...panelPlacement(trigger, window.innerHeight),
    width: Math.round(trigger.width),
  });

  protected onInput({ value }: HTMLInputElement): void {
    this.set(value);
    this.open(value);
  }

  protected open(query: string): void {
    this.query.set(query);
    this.active.set(-1);
    if (this.matches().length === 0) this.panel().close();
    else if (!this.isLocked()) this.panel().open();
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.isComposing || event.ctrlKey || event.metaKey) return;
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      if (!this.panel().isOpen()) this.open('');
      this.move(event.key === 'ArrowDown' ? 1 : -1);
    }
    const active = this.matches().find(({ index }) => index === this.active());
    if (event.key !== 'Enter' || !this.panel().isOpen() || !active) return;
    event.preventDefault();
    this.pick(active.option);
  }

  protected pick({ value }: SelectOption<string>): void {
    this.set(value);
    this.panel().close();
    this.line().nativeElement.focus({ preventScroll: true });
  }

  private move(step: 1 | -1): void {
    const matches = this.matches();
    const here = matches.findIndex(({ index }) => index === this.active());
    const from = here === -1 && step === -1 ? 0 : here;
    this.active.set(matches.at((from + step) % matches.length)?.index ?? -1);
  }
}
