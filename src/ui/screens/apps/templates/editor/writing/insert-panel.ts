/*
 * Offers values and blocks as two toolbars and tells the parent what was clicked; it changes no
 * template itself. Arrow keys move the focus within a toolbar, while Tab enters and leaves it as a
 * whole. For that, `walk` keeps one button of the list at tabindex 0 and the others at -1.
 */
import { Component, output } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { nextInTurn } from '../../../../../kit/menu/arrow-keys';
import { documentBlocks, variablePills, variableToken } from './blocks';

/**
 * Any other key has no entry, which `walk` takes as a sign to leave the event alone.
 */
const STEPS: Partial<Record<string, 1 | -1>> = {
  ArrowDown: 1,
  ArrowRight: 1,
  ArrowUp: -1,
  ArrowLeft: -1,
};

/** What can be put into a template by a click: values and blocks. Each list is one Tab stop. */
@Component({
  selector: 'qx-insert-panel',
  imports: [IconComponent],
  template: `
    <div role="toolbar" aria-labelledby="pills-label" (keydown)="walk($event)">
      <h2 id="pills-label" title="Click any pill to insert variable token">Variable Pills</h2>
      @for (pill of pills; track pill.path) {
        <button
          type="button"
          class="pill"
          [title]="tokenOf(pill.path)"
          [tabindex]="$first ? 0 : -1"
          (click)="variable.emit(pill.path)"
        >
          {{ pill.label }}
        </button>
      }
      <button type="button" class="pill more" tabindex="-1" (click)="more.emit()">
        All Variables...
      </button>
    </div>
    <div role="toolbar" aria-labelledby="blocks-label" (keydown)="walk($event)">
      <h2 id="blocks-label">Document Blocks</h2>
      @for (each of blocks; track each.label) {
        <button
          type="button"
          class="block"
          [tabindex]="$first ? 0 : -1"
          (click)="block.emit(each.text)"
        >
          <qx-icon [name]="each.icon" [size]="14" />{{ each.label }}
        </button>
      }
    </div>
  `,
  styleUrl: './insert-panel.css',
})
export class InsertPanelComponent {
  /**
   * Sends the bare path, without braces.
   */
  readonly variable = output<string>();
  /**
   * Sends the text of the block with the line breaks around it.
   */
  readonly block = output<string>();
  /** All other variables. */
  readonly more = output();

  protected readonly pills = variablePills;
  protected readonly blocks = documentBlocks;
  protected readonly tokenOf = variableToken;

  protected walk(event: KeyboardEvent): void {
    const step = STEPS[event.key];
    // The toolbar that listens, not the button with the focus, so one method serves both lists.
    const list = event.currentTarget;
    if (!step || !(list instanceof HTMLElement)) return;
    // Comes after the check, so Tab and Enter keep their effect and only arrow keys stop
    // scrolling.
    event.preventDefault();
    // Read from the page in its order, which takes in the button for all variables although it is
    // not in `pills`.
    const buttons = [...list.querySelectorAll('button')];
    const current = buttons.find((button) => button === document.activeElement);
    const next = nextInTurn(buttons, current, step);
    // Moves the Tab stop along with the focus, so that Tab later returns to the same button. The
    // bindings in the template do not undo this, as `$first` does not change for these fixed
    // lists.
    for (const button of buttons) button.tabIndex = button === next ? 0 : -1;
    next?.focus();
  }
}
