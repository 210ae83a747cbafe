/*
 * Shows how many merge conflicts a text has and which one is current, with buttons to step between
 * them and to accept a side. The bar holds only an index into the conflicts it is given and never
 * changes the text itself: stepping emits the conflict to show, accepting emits the conflict with
 * the chosen side. Once the owner passes in a list of another length, the count changes and the
 * index is fitted to it.
 */
import { Component, computed, input, linkedSignal, output } from '@angular/core';

import { counted } from '#shared/text/counted';

import type { ConflictBlock } from '../../../../kit/code-editor/text-marks';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { nextInTurn } from '../../../../kit/menu/arrow-keys';
import type { ConflictSide } from './conflict-blocks';

/** Leads through the merge conflicts of a text, and settles them one by one. */
@Component({
  selector: 'qx-conflict-bar',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-banner qx-tone-warning', role: 'group', 'aria-label': 'Merge conflicts' },
  template: `
    <qx-icon name="git" [size]="14" />
    <strong>{{ counted(count(), 'merge conflict') }}</strong>
    <span class="position">{{ conflictPosition() }}</span>
    <button
      qxIconButton="arrow-up"
      label="Previous conflict"
      small
      (click)="prevConflict()"
    ></button>
    <button qxIconButton="arrow-down" label="Next conflict" small (click)="nextConflict()"></button>
    <span class="sides">
      @for (side of sides; track side.id) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [class]="side.id"
          (click)="acceptConflict(side.id)"
        >
          {{ side.label }}
        </button>
      }
    </span>
  `,
  styles: `
    :host {
      flex: none;
      padding-inline-start: var(--qx-space-3);
    }

    .position {
      color: var(--qx-text-muted);
      font-variant-numeric: tabular-nums;
    }

    .sides {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1);
      margin-inline-start: auto;
    }

    /* As the text below shows the two sides. */
    .current {
      box-shadow: inset 3px 0 var(--qx-success);
    }

    .incoming {
      box-shadow: inset 3px 0 var(--qx-info);
    }
  `,
})
export class ConflictBarComponent {
  readonly conflicts = input.required<readonly ConflictBlock[]>();
  /** The user turned to a conflict. */
  readonly show = output<ConflictBlock>();
  /**
   * The block's line numbers belong to the text that the current conflicts were parsed from, so
   * the choice has to be applied to that same text.
   */
  readonly accept = output<{ readonly block: ConflictBlock; readonly side: ConflictSide }>();

  protected readonly counted = counted;
  protected readonly sides: readonly { readonly id: ConflictSide; readonly label: string }[] = [
    { id: 'current', label: 'Accept Current' },
    { id: 'incoming', label: 'Accept Incoming' },
    { id: 'both', label: 'Accept Both' },
  ];
  protected readonly count = computed(() => this.conflicts().length);
  /** What follows a settled conflict takes its number. */
  private readonly index = linkedSignal<number, number>({
    source: this.count,
    // Keeps the index while it is in range. With three conflicts, settling the second leaves index
    // 1, which now reads "2 of 2"; settling the third moves index 2 back to 1. With none left,
    // count - 1 is -1 and the outer max holds the index at 0.
    computation: (count, before) => Math.max(0, Math.min(before?.value ?? 0, count - 1)),
  });
  protected readonly conflictPosition = computed(() => `${this.index() + 1} of ${this.count()}`);

  protected prevConflict(): void {
    this.turnTo(-1);
  }

  protected nextConflict(): void {
    this.turnTo(1);
  }

  private turnTo(step: 1 | -1): void {
    const block = nextInTurn(this.conflicts(), this.conflicts()[this.index()], step);
    if (!block) return;
    // The index is found by identity, so the block has to be an element of the current array and
    // not a copy.
    this.index.set(this.conflicts().indexOf(block));
    this.show.emit(block);
  }

  protected acceptConflict(side: ConflictSide): void {
    const block = this.conflicts()[this.index()];
    // With an empty list there is no block at index 0, and nothing is emitted.
    if (block) this.accept.emit({ block, side });
  }
}
