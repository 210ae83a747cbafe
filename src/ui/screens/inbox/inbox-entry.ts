import { NgTemplateOutlet } from '@angular/common';
import { Component, input } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';

/** Something that needs the user. With an address, all of it leads there; otherwise it has actions. */
@Component({
  selector: 'qx-inbox-entry',
  imports: [IconComponent, NgTemplateOutlet, RouterLink],
  template: `
    @if (link(); as link) {
      <a class="entry" [routerLink]="link" [queryParams]="queryParams()">
        <ng-container [ngTemplateOutlet]="texts" />
        <qx-icon class="chevron" name="chevron-right" [size]="15" />
      </a>
    } @else {
      <div class="entry">
        <ng-container [ngTemplateOutlet]="texts" />
        <div class="actions"><ng-content /></div>
      </div>
    }
    <ng-template #texts>
      <span class="qx-symbol" [class]="'qx-tone-' + tone()">
        <qx-icon [name]="icon()" [size]="16" />
      </span>
      <span class="texts">
        <strong>{{ title() }}</strong>
        <span class="text">{{ text() }}</span>
        <small>{{ note() }}</small>
      </span>
    </ng-template>
  `,
  styleUrl: './inbox-entry.css',
})
export class InboxEntryComponent {
  readonly icon = input.required<IconName>();
  readonly tone = input<'warning' | 'danger' | 'primary'>('warning');
  readonly title = input.required<string>();
  readonly text = input.required<string>();
  readonly note = input('');
  readonly link = input<readonly string[]>();
  readonly queryParams = input<Params>();
}
