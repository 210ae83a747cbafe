/*
 * Connects the explorer to the page around it. The task and its top level come in as inputs, and
 * an effect hands them to the tree state, from which the rows are drawn. What the user does there
 * leaves again through the outputs, so the parent decides what to open or reload. The panel also
 * lets the user choose another folder and goes to its workspace.
 */
import { Component, effect, inject, input, output, untracked, viewChild } from '@angular/core';
import { Router } from '@angular/router';

import type { GitFileStatus } from '#shared/records/git';
import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { LoaderComponent } from '../../../../kit/small/loader';
import { TaskStore } from '../../../../services/task-store';
import { ToastService } from '../../../../services/toast';
import { EntryActions, type EntryMove } from './entry-actions';
import { ExplorerTree } from './explorer-tree';
import { IdeFileTreeComponent } from './file-tree';

/** The explorer beside the editor: the tree, and what to do while there is none. */
@Component({
  selector: 'qx-ide-file-panel',
  imports: [IconButtonComponent, IconComponent, IdeFileTreeComponent, LoaderComponent],
  providers: [EntryActions, ExplorerTree],
  templateUrl: './file-panel.html',
  styleUrls: ['../panel.css', './file-panel.css'],
})
export class IdeFilePanelComponent {
  readonly tree = input.required<readonly WorkspaceTreeNode[]>();
  readonly treeLoading = input(false);
  /** The folder holds more than is shown. */
  readonly treeTruncated = input(false);
  /** The workspace folder, when it is not there any more. */
  readonly missingFolder = input('');
  readonly activePath = input<string | null>(null);
  readonly gitChanges = input<readonly GitFileStatus[]>([]);
  readonly gitStaged = input<readonly GitFileStatus[]>([]);
  readonly taskId = input.required<string>();
  readonly workspaceRoot = input('');
  /** What the user knows it by. */
  readonly workspaceName = input('');
  readonly isRunning = input(false);

  readonly nodeClicked = output<WorkspaceTreeNode>();
  readonly nodeDoubleClicked = output<WorkspaceTreeNode>();
  readonly openChanges = output<WorkspaceTreeNode>();
  readonly addFileToChat = output<WorkspaceTreeNode>();
  readonly reloadTree = output();
  readonly entryMoved = output<EntryMove>();

  /**
   * Provided by this component, so the panel and the file tree inside it share one instance, and a
   * second panel would have its own.
   */
  protected readonly explorer = inject(ExplorerTree);
  protected readonly actions = inject(EntryActions);
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  /**
   * Reading it throws while the file tree is not rendered, so focus must not be called before
   * that.
   */
  private readonly fileTree = viewChild.required(IdeFileTreeComponent);

  constructor() {
    effect(() => {
      const taskId = this.taskId();
      const tree = this.tree();
      // Only the two inputs may start this effect. show also reads the task and the open folders;
      // if those were tracked, opening a folder would list all open folders again.
      if (taskId) untracked(() => this.explorer.show(taskId, tree));
    });
  }

  /** Goes to the workspace of a folder that the user chooses. */
  protected async openFolder(): Promise<void> {
    await this.toasts.orTell('Could Not Open Folder', async () => {
      const path = await this.tasks.selectFolder();
      // Without a chosen folder there is nothing to open, and the user stays where they are.
      if (!path) return;
      const { id } = await this.tasks.openFolderInCode(path);
      // The query parameters of the current address are carried over to the new workspace.
      await this.router.navigate(['/tasks', id, 'workspace'], { queryParamsHandling: 'preserve' });
    });
  }

  focus(): void {
    this.fileTree().focus();
  }
}
