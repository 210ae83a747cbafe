import { Component, input, output } from '@angular/core';

import type { FilePlace } from '../file-place';

@Component({ selector: 'qx-ide-search-panel', template: '' })
export class IdeSearchPanelComponent {
  readonly taskId = input.required<string>();
  readonly fileMatchOpen = output<FilePlace>();

  focusInput(): void {}
}
