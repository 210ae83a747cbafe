/*
 * Shows a template's format next to a file icon, which it picks by handing the icon a made-up path
 * with the format's ending: `markdown` gives `a.md`, while `json` has no entry and gives `a.json`.
 */
import { Component, computed, input } from '@angular/core';

import { FileIconComponent } from '../../../../kit/icon/file-icon';

const ENDINGS: Readonly<Record<string, string>> = { markdown: 'md', text: 'txt' };

/** What a template is written for, with the icon of such files. */
@Component({
  selector: 'qx-format-badge',
  imports: [FileIconComponent],
  host: { class: 'qx-badge', '[attr.data-format]': 'format().toLowerCase()' },
  template: `<qx-file-icon [path]="file()" [size]="12" />{{ format() }}`,
})
export class FormatBadgeComponent {
  readonly format = input.required<string>();

  protected readonly file = computed(() => `a.${ENDINGS[this.format()] ?? this.format()}`);
}
