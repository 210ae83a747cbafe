/*
 * Lists the fields nested in a group or a repeating field, and lets people add, edit, move, copy
 * and remove them. The rows are derived from the parent field, and edits travel back as change
 * functions through the output inherited from FieldPartDirective, so the owner applies them.
 * Adding and editing share one dialog. Because it is awaited, its result is matched by id against
 * the field handed to the change, not against a position remembered from before.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import type { NestedFormField } from '#shared/forms/field';
import { isChoice } from '#shared/forms/field-types';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { openFieldDialog } from '../field-dialog/open-field-dialog';
import { reorder } from '../layout-edits';
import { duplicateField } from './field-edits';
import { FieldPartDirective } from './field-part';
import { fieldTypeLabel, humanWidth } from './field-types';

/** The fields inside a group, or in each row of a list. */
@Component({
  selector: 'qx-member-rows',
  imports: [ActionMenuComponent, IconButtonComponent, IconComponent],
  templateUrl: './member-rows.html',
  styleUrl: './member-rows.css',
})
export class MemberRowsComponent extends FieldPartDirective {
  private readonly dialog = inject(Dialog);

  /**
   * Each row spreads the member and adds texts and a menu for display; 'given' is the member
   * without these additions. The marks can come out as false, undefined or 0, as with an empty
   * list of rules, and the filter keeps only the strings.
   */
  protected readonly members = computed(() =>
    (this.field().itemFields ?? []).map((member, index, all) => ({
      ...member,
      given: member,
      name: member.label || 'Untitled child field',
      marks: [
        humanWidth(member.width),
        isChoice(member.type) && `${member.options?.length ?? 0} options`,
        member.validation?.length && 'Has rules',
        member.readOnly && 'Read-only',
      ].filter((mark) => typeof mark === 'string'),
      menu: menuFor(index === 0, index === all.length - 1),
    })),
  );
  protected readonly typeLabel = fieldTypeLabel;

  /**
   * Without a member, the dialog makes a new one.
   */
  protected async open(member?: NestedFormField): Promise<void> {
    const parentField = this.field();
    const record = await openFieldDialog(this.dialog, {
      ...(member && { field: member }),
      parentField,
      isNew: !member,
      existingKeys: (parentField.itemFields ?? [])
        .filter(({ id }) => id !== member?.id)
        .map(({ key }) => key),
    });
    // No record means there is nothing to store, and no change is emitted.
    if (!record) return;
    this.changed.emit((field) => {
      const members = (field.itemFields ??= []);
      const index = members.findIndex(({ id }) => id === record.id);
      // A known id is replaced in place. An edited member that is no longer in the list is not
      // added again; only a new one is appended.
      if (index !== -1) members[index] = record;
      else if (!member) members.push(record);
    });
  }

  protected run(action: string, { id }: NestedFormField): void {
    this.changed.emit(({ itemFields = [] }) => {
      const index = itemFields.findIndex((member) => member.id === id);
      if (action === 'remove') itemFields.splice(index, 1);
      else if (action === 'duplicate') duplicateField(itemFields, id);
      else {
        // At the ends there is no neighbour: 'up' from index 0 looks at -1, finds undefined and
        // moves nothing.
        const target = itemFields[index + (action === 'up' ? -1 : 1)];
        if (target) reorder(itemFields, id, target.id);
      }
    });
  }
}

/**
 * Declared after the class, which works because the rows are computed only once the module has
 * run. A single member is first and last, so both moves are disabled.
 */
const menuFor = (isFirst: boolean, isLast: boolean): readonly ActionMenuItem[] => [
  { id: 'up', label: 'Move up', icon: 'arrow-up', disabled: isFirst },
  { id: 'down', label: 'Move down', icon: 'arrow-down', disabled: isLast },
  { id: 'duplicate', label: 'Duplicate', icon: 'copy' },
  { id: 'remove', label: 'Remove', icon: 'trash', danger: true, startsGroup: true },
];
