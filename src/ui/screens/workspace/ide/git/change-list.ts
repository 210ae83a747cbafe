/*
 * Draws one section of changed files, and its `staged` flag decides the title, the signs on the
 * buttons and the tools in a row. It runs no git itself: clicks and keys leave as outputs, and the
 * owner does the work and hands in new `files`. The rows go through a row window inside a heading
 * that opens and closes them.
 */
import { Component, booleanAttribute, input, output, signal } from '@angular/core';

import type { GitFileStatus } from '#shared/records/git';

import { FileIconComponent } from '../../../../kit/icon/file-icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ListRowsDirective } from '../../../../kit/list/list-rows';
import { baseName } from '../../base-name';
import { injectRowHeight } from '../rows/row-height';
import { RowWindowComponent } from '../rows/row-window';
import { SectionHeadComponent } from './section-head';

/** Files that have changed, either staged or not. */
@Component({
  selector: 'qx-change-list',
  imports: [
    IconButtonComponent,
    FileIconComponent,
    ListRowsDirective,
    RowWindowComponent,
    SectionHeadComponent,
  ],
  template: `
    <qx-section-head
      [title]="(staged() ? 'Staged Changes' : 'Changes') + ' (' + files().length + ')'"
      [(expanded)]="expanded"
    >
      <button
        small
        [qxIconButton]="staged() ? 'minus' : 'plus'"
        [label]="staged() ? 'Unstage All Changes' : 'Stage All Changes'"
        [disabled]="busy()"
        (click)="moveAll.emit()"
      ></button>
    </qx-section-head>
    @if (expanded()) {
      <qx-row-window [rowHeight]="rowHeight()" [identify]="identify">
        <ng-template [qxRows]="files()" let-file>
          <div
            class="row"
            role="button"
            tabindex="0"
            data-row
            [class]="file.status"
            [class.shown]="isShown()(file)"
            [attr.aria-label]="file.path + ', ' + file.status"
            [title]="file.path"
            [style.height.px]="rowHeight()"
            (click)="open.emit(file)"
            (keydown.enter)="onKey($event, file)"
            (keydown.space)="onKey($event, file)"
          >
            <qx-file-icon [path]="file.path" />
            <span class="name">{{ baseName(file.path) }}</span>
            <span class="folder">{{ folderOf(file.path) }}</span>
            <span class="tools" (click)="$event.stopPropagation()">
              @if (staged()) {
                <button
                  qxIconButton="minus"
                  label="Unstage Changes"
                  small
                  (click)="move.emit(file)"
                ></button>
              } @else {
                @if (file.status !== 'conflicted') {
                  <button
                    qxIconButton="undo"
                    label="Discard Changes"
                    small
                    (click)="discard.emit(file)"
                  ></button>
                }
                <button
                  qxIconButton="plus"
                  label="Stage Changes"
                  small
                  (click)="move.emit(file)"
                ></button>
              }
            </span>
            <span class="letter">{{ letterOf(file) }}</span>
          </div>
        </ng-template>
      </qx-row-window>
    }
  `,
  styleUrl: './change-list.css',
})
export class ChangeListComponent {
  /**
   * The path identifies a row, so a path may occur once in a list. The same file can still stand
   * in the staged and the unstaged list, which are two components.
   */
  readonly files = input.required<readonly GitFileStatus[]>();
  /**
   * The transform lets the bare attribute `staged` count as true.
   */
  readonly staged = input(false, { transform: booleanAttribute });
  /**
   * Disables the button in the heading; the tools in the rows stay usable.
   */
  readonly busy = input(false);
  /** Whether the editor shows the changes of the file. */
  readonly isShown = input.required<(file: GitFileStatus) => boolean>();

  /**
   * Sent by a click on the row, or by Enter and Space. The tools stop their clicks from bubbling,
   * or staging a file would open it as well.
   */
  readonly open = output<GitFileStatus>();
  /** Stages the file, or takes it back. */
  readonly move = output<GitFileStatus>();
  /**
   * Carries no file: the owner knows from the list whether to stage or unstage.
   */
  readonly moveAll = output();
  /**
   * Offered for files that are neither staged nor conflicted.
   */
  readonly discard = output<GitFileStatus>();

  /**
   * While this is false the rows are not rendered at all, rather than hidden.
   */
  protected readonly expanded = signal(true);
  /**
   * The row window and the style of each row read this same signal. If the two heights differed,
   * the rows would not stand where the window expects them.
   */
  protected readonly rowHeight = injectRowHeight(1.625);
  /**
   * The path rather than the object, as a refresh may bring new objects for the same files.
   */
  protected readonly identify = ({ path }: GitFileStatus) => path;
  /**
   * "untracked" becomes "U". A conflict gets "!", the mark that SourceControlWork names when it
   * asks the user to solve the files first.
   */
  protected readonly letterOf = ({ status }: GitFileStatus) =>
    status === 'conflicted' ? '!' : status.charAt(0).toUpperCase();
  protected readonly baseName = baseName;
  /**
   * "src/app/main.ts" has its last slash at 7 and gives "src/app". "README.md" has none, and the
   * -1 is raised to 0 for an empty text; `slice(0, -1)` would give "README.m".
   */
  protected readonly folderOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')));

  /** The row's own buttons have these keys too. */
  protected onKey(event: Event, file: GitFileStatus): void {
    // A key pressed on a tool bubbles up to the row with the tool as its target. It is left alone
    // here, so that the browser turns it into a click on that button.
    if (event.target !== event.currentTarget) return;
    // Space would scroll the list otherwise.
    event.preventDefault();
    this.open.emit(file);
  }
}
