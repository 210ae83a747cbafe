/*
 * Shows what a run left in its workspace: the folder's path and a button for each file. The list
 * comes from the store's selected files, not from the task id given as input, so that task has to
 * be the one selected in the store. The id goes along with clicks, undo and export instead. As
 * long as the store has no output, neither the list nor a hint appears, while the header and a
 * folder error do not depend on it.
 */
import { Component, computed, inject, input } from '@angular/core';

import { TASK_OUTPUT_EXTENSIONS } from '#shared/records/task';

import { FileIconComponent } from '../../../kit/icon/file-icon';
import { IconComponent } from '../../../kit/icon/icon';
import { MomentPipe } from '../../../kit/time/moment';
import { TaskStore } from '../../../services/task-store';
import { ExportMenuComponent } from './export-menu';
import { RunUndoComponent } from './run-undo';
import { TaskCommands } from './task-commands';

/**
 * Flattened once at load, so that a check runs through one plain list whatever key an extension is
 * filed under.
 */
const DOCUMENT_EXTENSIONS = Object.values(TASK_OUTPUT_EXTENSIONS).flat();

/** The files that a run has made or changed. */
@Component({
  selector: 'qx-task-files',
  imports: [ExportMenuComponent, FileIconComponent, IconComponent, MomentPipe, RunUndoComponent],
  template: `
    <header>
      <h2>Output</h2>
      @if (isOver()) {
        <qx-run-undo [taskId]="taskId()" />
      }
      <button
        type="button"
        class="qx-button qx-button-small"
        (click)="commands.openFolder(taskId())"
      >
        <qx-icon name="folder-open" [size]="14" />
        Open Folder
      </button>
    </header>
    @if (output(); as output) {
      <p class="workspace">
        <span>Workspace</span> <code>{{ output.workspaceDir }}</code>
      </p>
      @if (output.files.length > 0) {
        <ul>
          @for (file of output.files; track file.file) {
            <li>
              <button type="button" (click)="commands.openFile(taskId(), file.file)">
                <qx-file-icon [path]="file.file" />
                <span class="path">{{ file.file }}</span>
                <time>{{ file.timestamp | moment }}</time>
              </button>
              @if (isDocument(file.file)) {
                <qx-export-menu
                  [label]="'Save ' + file.file + ' as a document'"
                  [taskId]="taskId()"
                  [path]="file.file"
                />
              }
            </li>
          }
        </ul>
      } @else if (!isOver()) {
        <p class="qx-hint">What the agents make appears here when the run ends.</p>
      } @else {
        <p class="qx-hint">
          This task produced no file changes. Open the folder to inspect the workspace.
        </p>
      }
    }
    @if (commands.folderError(); as error) {
      <p class="error" role="alert">{{ error }}</p>
    }
  `,
  styleUrl: './task-files.css',
})
export class TaskFilesComponent {
  readonly taskId = input.required<string>();
  /**
   * Decides what an empty list means: false says that files are still to come, true that the run
   * changed none. Undo is offered only when it is true.
   */
  readonly isOver = input.required<boolean>();

  protected readonly commands = inject(TaskCommands);
  private readonly store = inject(TaskStore);
  /**
   * Only the path is put in lower case, so the extensions must be in lower case already. With
   * ".md" among them, "Reports/Q1.MD" counts as a document and gets the export menu.
   */
  protected readonly isDocument = (path: string) =>
    DOCUMENT_EXTENSIONS.some((extension) => path.toLowerCase().endsWith(extension));
  protected readonly output = computed(() => this.store.selectedFiles());
}
