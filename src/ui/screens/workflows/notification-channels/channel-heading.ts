/*
 * Gives the destination cards a shared first row: a name field, an "Active" checkbox and a remove
 * button, with room between them for content the card projects. It holds no state of its own.
 * Edits and the wish to remove go out as events, and the card that uses it decides what they do.
 */
import { Component, type ElementRef, input, output, viewChild } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';

/** What every destination begins with: its name, whether it is in use, and the way to remove it. */
@Component({
  selector: 'qx-channel-heading',
  imports: [IconButtonComponent],
  template: `
    <input
      #name
      class="qx-input"
      aria-label="Name"
      placeholder="Provider name"
      [value]="channel().name"
      (input)="changed.emit({ name: name.value })"
    />
    <ng-content />
    <label class="qx-choice">
      <input
        #enabled
        type="checkbox"
        [checked]="channel().enabled"
        (change)="changed.emit({ enabled: enabled.checked })"
      />
      Active
    </label>
    <button
      qxIconButton="trash"
      [label]="removeLabel()"
      [size]="16"
      (click)="removed.emit()"
    ></button>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
    }

    .qx-input {
      flex: 1 1 8rem;
      font-weight: 600;
    }

    .qx-choice {
      margin-inline: var(--qx-space-1);
    }
  `,
})
export class ChannelHeadingComponent {
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');

  /**
   * Asks for just these two members, so that email and webhook drafts both fit.
   */
  readonly channel = input.required<{ readonly name: string; readonly enabled: boolean }>();
  readonly removeLabel = input.required<string>();
  /**
   * Each event holds either the name or the enabled flag, never both, so it has to be merged into
   * the draft.
   */
  readonly changed = output<{ readonly name?: string; readonly enabled?: boolean }>();
  readonly removed = output();

  /** The name is what the user will want to replace first. */
  focus(): void {
    this.name().nativeElement.select();
  }
}
