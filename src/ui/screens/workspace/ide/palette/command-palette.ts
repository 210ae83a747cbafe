import { Component, input, output } from '@angular/core';

import type { WorkspaceTab } from '../activity-bar';

export type PaletteAction =
  'reload' | 'openFolder' | 'clearVibe' | 'toggleTerminal' | 'formatDocument' | 'insertFile';

@Component({ selector: 'qx-ide-command-palette', template: '' })
export class IdeCommandPaletteComponent {
  readonly taskId = input.required<string>();
  readonly recentFiles = input<readonly string[]>([]);
  readonly initialQuery = input('');

  readonly closed = output();
  readonly fileOpen = output<string>();
  readonly tabSelect = output<WorkspaceTab>();
  readonly action = output<PaletteAction>();
}
