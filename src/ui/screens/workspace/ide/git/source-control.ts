import { Component, input, output } from '@angular/core';

import type { GitStatus } from '#shared/records/git';

@Component({ selector: 'qx-ide-git-panel', template: '' })
export class IdeSourceControlComponent {
  readonly taskId = input.required<string>();
  readonly activeDiffPath = input<string | null>(null);
  readonly openDiff = output<string>();
  readonly gitStatusChange = output<Partial<GitStatus>>();

  async refresh(): Promise<void> {}
}
