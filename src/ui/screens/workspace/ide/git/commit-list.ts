/*
 * Lists the loaded commits of the selected repository, two lines of text to a row, under a heading
 * that opens and closes them. It keeps no commits of its own: the template reads the signals of
 * RepositoryView, and its buttons ask that view to load the first page again or to append the next
 * one. A "+" after the count in the title says that there are more commits than those loaded.
 */
import { Component, inject, input, signal } from '@angular/core';

import type { GitHistory } from '#shared/records/git';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ListRowsDirective } from '../../../../kit/list/list-rows';
import { LoaderComponent } from '../../../../kit/small/loader';
import { momentText } from '../../../../kit/time/moment-text';
import { injectRowHeight } from '../rows/row-height';
import { RowWindowComponent } from '../rows/row-window';
import { RepositoryView } from './repository-view';
import { SectionHeadComponent } from './section-head';

/**
 * Taken from the history record, so that it follows any change to the shape of a commit there.
 */
type Commit = GitHistory['commits'][number];

/** The commits of the repository, the newest first. */
@Component({
  selector: 'qx-commit-list',
  imports: [
    IconButtonComponent,
    ListRowsDirective,
    LoaderComponent,
    RowWindowComponent,
    SectionHeadComponent,
  ],
  template: `
    @let count = view.gitCommits().length;
    <qx-section-head
      [title]="
        'Commits History' +
        (count > 0 ? ' (' + count + (view.historyHasMore() ? '+' : '') + ')' : '')
      "
      [(expanded)]="expanded"
    >
      <button
        qxIconButton="refresh"
        label="Refresh History"
        small
        [disabled]="busy()"
        (click)="view.refreshHistory(true)"
      ></button>
    </qx-section-head>
    @if (expanded()) {
      <qx-row-window [rowHeight]="rowHeight()" [identify]="identify">
        <ng-template [qxRows]="view.gitCommits()" let-commit>
          <div class="commit" [title]="detailsOf(commit)" [style.height.px]="rowHeight()">
            <span class="message">{{ subjectOf(commit) }}</span>
            <span class="facts">
              <code>{{ commit.hash.slice(0, 7) }}</code>
              <span class="author">{{ commit.author_name }}</span>
              <span>{{ dayOf(commit.date) }}</span>
            </span>
          </div>
        </ng-template>
      </qx-row-window>
      @if (count === 0) {
        <p>No commits yet.</p>
      }
      @if (view.historyHasMore()) {
        <button
          type="button"
          class="qx-button qx-button-ghost qx-button-small more"
          [disabled]="view.historyLoadingMore()"
          (click)="view.loadMoreHistory()"
        >
          @if (view.historyLoadingMore()) {
            <qx-loader [size]="12" decorative />Loading…
          } @else {
            Load more commits
          }
        </button>
      }
    }
  `,
  styles: `
    :host {
      display: block;
    }

    .commit {
      display: grid;
      align-content: center;
      padding-inline: 1.5rem var(--qx-space-3);
      font-size: var(--qx-type-control);
      line-height: 1.35;
    }

    .commit:hover {
      background: var(--qx-hover);
    }

    .message,
    .author {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .facts {
      display: flex;
      min-width: 0;
      gap: 0.5rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
      white-space: nowrap;
    }

    code {
      font-family: var(--qx-font-mono);
    }

    .author {
      flex: 1;
      min-width: 0;
    }

    p {
      margin: 0;
      padding: var(--qx-space-1) 1.5rem var(--qx-space-3);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }

    .more {
      display: flex;
      width: calc(100% - 2 * var(--qx-space-3));
      margin: var(--qx-space-1) var(--qx-space-3) var(--qx-space-3);
    }
  `,
})
export class CommitListComponent {
  /**
   * Disables the refresh button. The button for more commits goes by `historyLoadingMore` of the
   * view instead.
   */
  readonly busy = input(false);

  /**
   * Shared state rather than a copy: when another repository is selected the view empties its
   * history, and this list empties with it.
   */
  protected readonly view = inject(RepositoryView);
  /**
   * Closing removes the rows, the text for an empty list and the button for more. The commits stay
   * in the view, so opening again loads nothing.
   */
  protected readonly expanded = signal(true);
  /**
   * Taller than a row of changed files, because the subject stands above the line with hash,
   * author and day.
   */
  protected readonly rowHeight = injectRowHeight(2.625);
  /**
   * The hash stays the same when `loadMoreHistory` builds a longer array, so the rows already
   * shown keep their identity.
   */
  protected readonly identify = ({ hash }: Commit) => hash;
  /**
   * The limit of 1 keeps just the text before the first line break: "Fix menu\n\nMore words" gives
   * "Fix menu". An empty message gives an empty text, not undefined.
   */
  protected readonly subjectOf = ({ message }: Commit) => message.split('\n', 1)[0];

  /**
   * The tooltip has the whole message, since the row shows its first line and cuts that off where
   * it is too long. If `momentText` gives an empty text, the date is shown as it came.
   */
  protected readonly detailsOf = ({ message, author_name, date }: Commit) =>
    `${message}\n\n${author_name}, ${momentText(date, 'full') || date}`;

  /**
   * Has the same fallback as the tooltip, so a date that cannot be put into words still shows in
   * the row.
   */
  protected readonly dayOf = (date: string): string => momentText(date, 'day') || date;
}
