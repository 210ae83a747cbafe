/*
 * Draws one group of fields under an optional heading and lets the reader fold it where the group
 * allows. The fold starts from the group's own settings, then belongs to the header button. The
 * session can open it again by naming a mistake in one of these fields. While folded, the fields
 * are not rendered at all.
 */
import { Component, computed, effect, inject, input, linkedSignal, untracked } from '@angular/core';

import { isContainer } from '#shared/forms/field-types';

import { IconButtonComponent } from '../../icon/icon-button';
import { FormFieldComponent } from '../form-field';
import { FormSession } from '../form-session';
import type { RuntimeGroup } from './runtime-steps';

/** A section of a form, which may fold. */
@Component({
  selector: 'qx-form-group',
  imports: [FormFieldComponent, IconButtonComponent],
  host: { '[class]': "'section-' + group().appearance" },
  template: `
    @let section = group();
    @if (showHeader()) {
      <header>
        <div>
          <h3>{{ section.title }}</h3>
          @if (section.description) {
            <p class="qx-hint">{{ section.description }}</p>
          }
        </div>
        @if (section.collapsible) {
          <button
            small
            [qxIconButton]="isGroupCollapsed() ? 'chevron-right' : 'chevron-down'"
            [label]="(isGroupCollapsed() ? 'Expand ' : 'Collapse ') + section.title"
            [attr.aria-expanded]="!isGroupCollapsed()"
            (click)="isGroupCollapsed.set(!isGroupCollapsed())"
          ></button>
        }
      </header>
    }
    @if (!isGroupCollapsed()) {
      <div class="fields">
        @for (field of section.fields; track field.id) {
          <qx-form-field [field]="field" />
        }
      </div>
    }
  `,
  styleUrl: './form-group.css',
})
export class FormGroupComponent {
  private readonly session = inject(FormSession);
  readonly group = input.required<RuntimeGroup>();

  /**
   * Both are needed: a group that starts folded but is not collapsible would have no button to
   * open it.
   */
  private readonly startsCollapsed = computed(
    () => this.group().collapsible && this.group().collapsedByDefault,
  );
  /**
   * Starts over only when `startsCollapsed` turns to its other value, so a new group object with
   * the same settings keeps what the user folded.
   */
  protected readonly isGroupCollapsed = linkedSignal(() => this.startsCollapsed());
  /** A field that is all there is in its section, and has the same name, says it itself. */
  protected readonly showHeader = computed(() => {
    const { title, description, collapsible, fields } = this.group();
    const [only, ...others] = fields;
    // One container field labelled "Guests" in a section titled "Guests" gets no heading here,
    // unless the section folds or has a description.
    const isRepeated =
      others.length === 0 && only && isContainer(only.type) && only.label === title;
    return collapsible || description !== '' || (title !== '' && !isRepeated);
  });

  constructor() {
    effect(() => {
      const mistake = this.session.sought();
      // Read untracked, so that only a newly sought mistake unfolds the section, not a later
      // change of the group after the user has folded it again.
      const isHere = untracked(this.group).fields.some(({ id }) => id === mistake?.fieldId);
      if (isHere) this.isGroupCollapsed.set(false);
    });
  }
}
