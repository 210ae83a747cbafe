import { Directive, TemplateRef, booleanAttribute, inject, input } from '@angular/core';

import type { Collection } from './collection';

/** The room that a table needs before it shows a column: 32, 44, 56 or 68 rem. */
export type ColumnRoom = 'any' | 'small' | 'medium' | 'large' | 'huge';

/**
 * A column of a table, and what stands in it: `<ng-template [qxColumn]="list" label="Runs" width="4rem"
 * let-task>`. The list gives the variable its type.
 */
@Directive({ selector: 'ng-template[qxColumn]' })
export class ColumnDirective<Item> {
  readonly list = input.required<Collection<Item>>({ alias: 'qxColumn' });
  readonly label = input('');
  /** The first column has what the others leave. */
  readonly width = input('minmax(0, 1fr)');
  readonly room = input<ColumnRoom>('any');
  /** Stands at the end of its column, as figures do. */
  readonly atEnd = input(false, { transform: booleanAttribute });
  readonly template = inject<TemplateRef<{ $implicit: Item }>>(TemplateRef);

  static ngTemplateContextGuard<Item>(
    _directive: ColumnDirective<Item>,
    _context: unknown,
  ): _context is { $implicit: Item } {
    return true;
  }
}

/** How a record looks as a card: `<ng-template [qxCard]="list" let-workflow>`. */
@Directive({ selector: 'ng-template[qxCard]', exportAs: 'qxCard' })
export class CardDirective<Item> {
  readonly list = input.required<Collection<Item>>({ alias: 'qxCard' });
  readonly template = inject<TemplateRef<{ $implicit: Item }>>(TemplateRef);

  static ngTemplateContextGuard<Item>(
    _directive: CardDirective<Item>,
    _context: unknown,
  ): _context is { $implicit: Item } {
    return true;
  }
}
