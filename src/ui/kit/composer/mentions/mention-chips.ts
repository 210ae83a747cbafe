import { Component, input, output } from '@angular/core';

import { MENTION_KIND_LABELS, type MentionRef } from '#shared/records/mention';

import { IconComponent } from '../../icon/icon';
import { IconButtonComponent } from '../../icon/icon-button';
import { MENTION_KIND_ICONS } from './mention-kinds';

/** What a prompt names with "@". */
@Component({
  selector: 'qx-mention-chips',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <ul aria-label="References">
      @for (ref of refs(); track ref.kind + ref.id) {
        <li class="chip" [attr.data-kind]="ref.kind">
          <qx-icon [name]="icons[ref.kind]" [size]="12" />
          <span class="name" [title]="ref.label.slice(1)">{{ ref.label.slice(1) }}</span>
          <span class="about">{{ labels[ref.kind] }}</span>
          <button
            qxIconButton="x"
            [label]="'Remove reference to ' + ref.label.slice(1)"
            small
            [size]="11"
            (click)="remove.emit(ref)"
          ></button>
        </li>
      }
    </ul>
  `,
  styleUrls: ['../chips.css', './mention-chips.css'],
})
export class MentionChipsComponent {
  readonly refs = input.required<readonly MentionRef[]>();
  readonly remove = output<MentionRef>();

  /**
   * Held as fields because the template reads members of the class, not imports.
   */
  protected readonly icons = MENTION_KIND_ICONS;
  protected readonly labels = MENTION_KIND_LABELS;
}
