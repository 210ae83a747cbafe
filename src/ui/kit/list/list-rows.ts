import { Directive, TemplateRef, inject, input } from '@angular/core';

/** The rows of a list, and how each is drawn: `<ng-template [qxRows]="tasks()" let-task>`. */
@Directive({ selector: 'ng-template[qxRows]' })
export class ListRowsDirective<Item> {
  readonly items = input.required<readonly Item[]>({ alias: 'qxRows' });
  readonly template = inject<TemplateRef<{ $implicit: Item }>>(TemplateRef);

  /** Gives the variable of the template its type. */
  static ngTemplateContextGuard<Item>(
    _directive: ListRowsDirective<Item>,
    _context: unknown,
  ): _context is { $implicit: Item } {
    return true;
  }
}
