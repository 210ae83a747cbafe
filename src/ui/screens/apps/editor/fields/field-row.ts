/*
 * Shows one form field as a row that can open to its settings, and passes on what people want done
 * with it. Menu choices and key presses end in the same output, so whoever holds the list carries
 * out the move, copy or removal; the row changes nothing itself. Whether it is open and which
 * health issues it shows are read from the shared FormBuilder by field id, and dragging goes
 * through the shared DragOrder.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { AppFormField } from '#shared/records/app';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { chordFromEvent } from '../../../../kit/keyboard/keyboard-scope';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { DragOrder } from '../drag-order';
import { FormBuilder } from '../form-builder';
import { FieldCardComponent } from './field-card';
import { fieldTypeLabel } from './field-types';

export type FieldRowAction = 'edit' | 'up' | 'down' | 'duplicate' | 'remove' | 'previous' | 'next';

/**
 * Looked up with the chord in lower case, so the names here have to be in lower case too. The menu
 * below shows the same chords in its own spelling.
 */
const KEYS: Readonly<Record<string, FieldRowAction>> = {
  arrowup: 'previous',
  arrowdown: 'next',
  'alt+arrowup': 'up',
  'alt+arrowdown': 'down',
  'mod+d': 'duplicate',
  delete: 'remove',
  f2: 'edit',
};

/** A field in the list, which opens to its settings. */
@Component({
  selector: 'qx-field-row',
  imports: [ActionMenuComponent, FieldCardComponent, IconButtonComponent, IconComponent],
  host: {
    '[attr.data-builder-field-id]': 'field().id',
    '[class.expanded]': 'isExpanded()',
    '[class.drag-over]': 'drag.dragOverId() === field().id',
    '(dragover)': "drag.dragOver('field', field().id, $event)",
    '(drop)': "drag.dropReorder('field', field().id, $event)",
  },
  templateUrl: './field-row.html',
  styleUrl: './field-row.css',
})
export class FieldRowComponent {
  protected readonly drag = inject(DragOrder);
  protected readonly builder = inject(FormBuilder);

  readonly field = input.required<AppFormField>();
  readonly isFirst = input(false);
  readonly isLast = input(false);
  readonly act = output<FieldRowAction>();

  protected readonly label = computed(() => this.field().label || 'Untitled field');
  protected readonly isExpanded = computed(() =>
    this.builder.expandedFields().has(this.field().id),
  );
  protected readonly typeLabel = fieldTypeLabel;
  /**
   * The issues come from the paused copy of the form, so they can trail the field by a moment
   * while somebody types.
   */
  protected readonly issues = computed(() =>
    this.builder.healthIssues().filter(({ componentId }) => componentId === this.field().id),
  );

  protected readonly menu = computed((): readonly ActionMenuItem[] => [
    { id: 'up', label: 'Move up', icon: 'arrow-up', keys: 'alt+ArrowUp', disabled: this.isFirst() },
    {
      id: 'down',
      label: 'Move down',
      icon: 'arrow-down',
      keys: 'alt+ArrowDown',
      disabled: this.isLast(),
    },
    { id: 'duplicate', label: 'Duplicate', icon: 'copy', keys: 'mod+D' },
    {
      id: 'remove',
      label: 'Remove',
      icon: 'trash',
      keys: 'Delete',
      danger: true,
      startsGroup: true,
    },
  ]);

  /**
   * Unlike the menu, the keys do not look at isFirst and isLast: the listener gets 'up' from the
   * first row too.
   */
  protected onKey(event: KeyboardEvent): void {
    const action = KEYS[chordFromEvent(event).toLowerCase()];
    if (!action) return;
    // Only for chords in KEYS; other keys keep what the browser does with them.
    event.preventDefault();
    this.act.emit(action);
  }

  protected run(id: string): void {
    // The cast holds as long as the ids in the menu above are names of FieldRowAction.
    this.act.emit(id as FieldRowAction);
  }
}
