/*
 * Names the checked-out branch on a button that opens a menu of the branches, with a second button
 * for a new one. The names come from RepositoryView. A choice goes to SourceControlWork, whose
 * `branchLoading` disables both buttons until git has answered and the panel is refreshed. What is
 * typed in the search field sets `term`, and the rows are computed from it.
 */
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { moveFocus } from '../../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../../kit/menu/floating-panel';
import { positionsAt } from '../../../../kit/menu/panel-place';
import { RepositoryView } from './repository-view';
import { SourceControlWork } from './source-control-work';

/** More than this can be searched. */
const AT_A_GLANCE = 10;

/** The branch that is checked out, the way to others, and to a new one. */
@Component({
  selector: 'qx-branch-bar',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent],
  template: `
    <button
      #trigger
      type="button"
      class="qx-button qx-button-small branch"
      aria-haspopup="menu"
      [title]="view.currentBranch()"
      [attr.aria-expanded]="panel().isOpen()"
      [disabled]="work.branchLoading()"
      (click)="toggle()"
    >
      <qx-icon name="git" [size]="13" />
      <span>{{ view.currentBranch() || (view.repoBranches().size > 0 ? 'no branch' : '…') }}</span>
      <qx-icon name="chevron" [size]="12" />
    </button>
    <button
      qxIconButton="plus"
      label="New Branch"
      small
      [disabled]="work.branchLoading()"
      (click)="create()"
    ></button>
    <ng-template [qxFloatingPanel]="trigger" [place]="place">
      <div class="qx-popover" role="menu" aria-label="Branches" (keydown)="moveFocus($event)">
        @if (view.allBranches().length > glance) {
          <input
            #field
            type="text"
            class="qx-input"
            placeholder="Find a branch"
            aria-label="Find a branch"
            (input)="term.set(field.value)"
          />
        }
        @for (branch of branches(); track branch) {
          @let isCurrent = branch === view.currentBranch();
          <button
            type="button"
            class="qx-popover-item"
            role="menuitemradio"
            [attr.aria-checked]="isCurrent"
            (click)="checkOut(branch)"
          >
            <span class="mark">
              @if (isCurrent) {
                <qx-icon name="check" [size]="11" />
              }
            </span>
            {{ branch }}
          </button>
        }
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--qx-space-1);
      min-width: 0;
    }

    .branch {
      flex: 0 1 auto;
      min-width: 0;
    }

    .branch span {
      overflow: hidden;
      text-overflow: ellipsis;
    }

    .qx-popover {
      max-width: 24rem;
      max-height: 20rem;
    }

    .qx-input {
      margin-bottom: var(--qx-space-1);
    }

    .mark {
      flex: none;
      width: 11px;
    }
  `,
})
export class BranchBarComponent {
  /**
   * Both services are declared without `providedIn`, so a provider further up has to supply them.
   */
  protected readonly view = inject(RepositoryView);
  protected readonly work = inject(SourceControlWork);
  protected readonly panel = viewChild.required(FloatingPanelDirective);

  /**
   * A template reaches members of its class but not module constants, hence this copy. The search
   * field appears with 11 branches, not yet with 10.
   */
  protected readonly glance = AT_A_GLANCE;
  protected readonly term = signal('');
  /**
   * Matches any part of a name regardless of case: " Fix" finds "bugfix/menu". An empty term is
   * part of every name, so it leaves the full list.
   */
  protected readonly branches = computed(() => {
    const term = this.term().trim().toLowerCase();
    return this.view.allBranches().filter((branch) => branch.toLowerCase().includes(term));
  });
  protected readonly place = () => ({ positions: positionsAt(4, ['below-start', 'above-start']) });
  protected readonly moveFocus = moveFocus;

  /**
   * With no branches loaded, as right after another repository was selected, the menu does not
   * open. The term is emptied first, so that an earlier search does not narrow the new list.
   */
  protected toggle(): void {
    if (this.view.allBranches().length === 0) return;
    this.term.set('');
    this.panel().toggle();
    // The first match in document order gets the focus: the search field where there is one, since
    // it stands above the rows, or else the checked row. From there the arrow keys have a starting
    // point.
    this.panel().element?.querySelector<HTMLElement>('input, [aria-checked=true]')?.focus();
  }

  protected checkOut(branch: string): void {
    // A click on the current branch leaves the menu open.
    if (branch === this.view.currentBranch()) return;
    this.panel().close();
    // Nothing waits for the promise, because SourceControlWork shows a failure of git itself.
    void this.work.checkOut(branch);
  }

  protected create(): void {
    // The menu may still be open when this button is clicked, so it goes before the name is asked
    // for.
    this.panel().close();
    void this.work.createBranch();
  }
}
