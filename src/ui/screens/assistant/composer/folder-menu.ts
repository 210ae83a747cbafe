/*
 * Offers a button with a menu to browse for a project folder, remove the current one or take a
 * recent one. The choice is not stored here: it leaves through `pathChange`, and the `path` input
 * that the parent passes in decides the label, the marked entry and whether there is one for
 * removing. Recent folders are read at construction and again after browsing, and a failed read
 * leaves the list as it was.
 */
import {
  Component,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { RecentFolder } from '#shared/records/workspace';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { moveFocus } from '../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../../kit/menu/panel-place';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { baseName } from '../../workspace/base-name';

/** Chooses the folder that the assistant looks into. */
@Component({
  selector: 'qx-folder-menu',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent],
  template: `
    <button
      #trigger
      qxIconButton="folder"
      small
      aria-haspopup="menu"
      [class.is-set]="path()"
      [label]="label()"
      [disabled]="disabled() || blocked()"
      [attr.aria-expanded]="panel().isOpen()"
      (click)="toggle()"
    ></button>
    <ng-template [qxFloatingPanel]="trigger.element" [place]="place" onResize="follow">
      <div class="qx-popover" role="menu" aria-label="Project folder" (keydown)="moveFocus($event)">
        <h3>Project folder</h3>
        <button
          type="button"
          class="qx-popover-item"
          role="menuitem"
          tabindex="-1"
          (click)="browse()"
        >
          <qx-icon name="folder-open" [size]="15" />Browse…
        </button>
        @if (path(); as current) {
          <button
            type="button"
            class="qx-popover-item"
            role="menuitem"
            tabindex="-1"
            [title]="current"
            (click)="choose(null)"
          >
            <qx-icon name="x" [size]="15" />
            <span>Remove {{ nameOf(current) }}</span>
          </button>
        }
        @if (recent().length > 0) {
          <hr />
          @for (folder of recent(); track folder.path) {
            <button
              type="button"
              class="qx-popover-item"
              role="menuitemradio"
              tabindex="-1"
              [class.is-active]="folder.path === path()"
              [attr.aria-checked]="folder.path === path()"
              [title]="folder.path"
              (click)="choose(folder.path)"
            >
              <qx-icon name="folder" [size]="15" />
              <span>{{ folder.name }}</span>
            </button>
          }
        }
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: inline-flex;
    }

    .is-set {
      background: var(--qx-selected);
      color: var(--qx-accent);
    }

    .qx-popover {
      width: 16rem;
      max-height: 22rem;
      overflow: auto;
    }

    h3 {
      padding: var(--qx-space-1) var(--qx-space-2);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-weight: 500;
    }

    hr {
      margin: var(--qx-space-1) 0;
      border: 0;
      border-top: 1px solid var(--qx-border);
    }

    span {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class FolderMenuComponent {
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);

  /**
   * Null means that no folder is set, in this input as well as in `pathChange`.
   */
  readonly path = input.required<string | null>();
  readonly disabled = input(false, { transform: booleanAttribute });
  /** Answers come from documents. */
  readonly blocked = input(false, { transform: booleanAttribute });
  readonly pathChange = output<string | null>();

  /**
   * Required, so reading it before the view exists throws. The constructor therefore stays away
   * from it.
   */
  protected readonly panel = viewChild.required(FloatingPanelDirective);
  /**
   * Empty until the first read is done; the template then leaves out both the dividing line and
   * the list.
   */
  protected readonly recent = signal<readonly RecentFolder[]>([]);
  /**
   * A folder that is set wins over `blocked`, so its name shows even while the button cannot be
   * used. The hint on what to remove first appears only without a folder.
   */
  protected readonly label = computed(() => {
    const path = this.path();
    if (path) return `Project: ${baseName(path)}`;
    return this.blocked()
      ? 'Remove the selected knowledge document or desktop plan first'
      : 'Set project folder';
  });
  /**
   * Templates reach only members of the class, so this imported function and the next are exposed
   * as fields.
   */
  protected readonly nameOf = baseName;
  protected readonly moveFocus = moveFocus;
  protected readonly place = (): PanelPlace => ({
    positions: positionsAt(6, ['above-start', 'above-end']),
  });

  constructor() {
    void this.loadRecent();
  }

  protected toggle(): void {
    this.panel().toggle();
    // The entries have a tabindex of -1 and the key handler sits on the menu itself, so arrow keys
    // work only once the focus is inside. The first button gets it by hand; without a panel
    // element nothing happens.
    this.panel().element?.querySelector('button')?.focus();
  }

  /**
   * Null removes the folder.
   */
  protected choose(path: string | null): void {
    this.panel().close();
    this.pathChange.emit(path);
  }

  /**
   * The menu closes before the folder dialog is requested. Failures of that request go to
   * `orTell`, while those of reading the recent folders are already caught in `loadRecent`.
   */
  protected async browse(): Promise<void> {
    this.panel().close();
    await this.toasts.orTell('No Folder Chosen', async () => {
      const path = await this.tasks.selectFolder();
      // An empty result must not be passed on, as null would remove the folder that is set.
      // Without a choice, the current one stays.
      if (path) this.pathChange.emit(path);
      await this.loadRecent();
    });
  }

  private async loadRecent(): Promise<void> {
    // A failure becomes undefined, which the array check turns away, so callers need no handling
    // of their own.
    const folders = await this.tasks.recentFolders().catch(() => undefined);
    if (Array.isArray(folders)) this.recent.set(folders);
  }
}
