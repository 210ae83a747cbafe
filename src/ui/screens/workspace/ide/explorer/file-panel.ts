import { Component, input, output } from '@angular/core';

import type { GitFileStatus } from '#shared/records/git';
import type { WorkspaceTreeNode } from '#shared/records/workspace';

@Component({
  selector: 'qx-ide-file-panel',
  template: `
    @for (node of tree(); track node.path) {
      <button type="button" class="qx-popover-item" (click)="nodeClicked.emit(node)">
        {{ node.name }}
      </button>
    }
  `,
})
export class IdeFilePanelComponent {
  readonly tree = input.required<readonly WorkspaceTreeNode[]>();
  readonly treeLoading = input(false);
  readonly treeTruncated = input(false);
  readonly activePath = input<string | null>(null);
  readonly gitChanges = input<readonly GitFileStatus[]>([]);
  readonly gitStaged = input<readonly GitFileStatus[]>([]);
  readonly taskId = input.required<string>();
  readonly workspaceRoot = input('');
  readonly isRunning = input(false);

  readonly nodeClicked = output<WorkspaceTreeNode>();
  readonly nodeDoubleClicked = output<WorkspaceTreeNode>();
  readonly openChanges = output<WorkspaceTreeNode>();
  readonly addFileToChat = output<WorkspaceTreeNode>();
  readonly reloadTree = output();
}
