/*
 * Shows the folder that a task works in as a chip or, when the path is empty, a picker button with
 * up to five recent folders. The parent owns the path: picking, choosing a recent folder or
 * dropping the current one only emits `pathChange`, and the view changes once the parent passes
 * the new value back in. The recent list is read from the signal of the injected `RecentFolders`.
 * Clearing the list goes straight to that service, while removing a single folder is emitted as
 * `forget` for the parent to carry out.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { RecentFolder } from '#shared/records/workspace';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { folderName } from '../list/task-row';
import { RecentFolders } from './recent-folders';

/** The folder of the user's own that a task works in: chosen, recent, or none. */
@Component({
  selector: 'qx-project-folder',
  imports: [IconButtonComponent, IconComponent],
  template: `
    @if (path()) {
      <span class="chip">
        <button
          type="button"
          class="name"
          [title]="path()"
          [attr.aria-label]="'Open project folder ' + path()"
          (click)="folders.open(path())"
        >
          <qx-icon name="folder" [size]="15" /><span>{{ name() }}</span>
        </button>
        <button
          qxIconButton="x"
          label="Work in a folder of its own"
          small
          (click)="pathChange.emit('')"
        ></button>
      </span>
      <button type="button" class="qx-button" (click)="pick()">Change</button>
    } @else {
      <button type="button" class="qx-button" (click)="pick()">
        <qx-icon name="folder-open" [size]="15" />Choose a folder…
      </button>
      @if (recent().length > 0) {
        <span class="label">{{ recentLabel() }}</span>
        @for (folder of recent(); track folder.path) {
          <span class="chip">
            <button
              type="button"
              class="name"
              [title]="folder.path"
              (click)="pathChange.emit(folder.path)"
            >
              <span>{{ folder.name }}</span>
            </button>
            <button
              qxIconButton="x"
              small
              [size]="12"
              [label]="'Remove ' + folder.name + ' from recent folders'"
              (click)="forget.emit(folder)"
            ></button>
          </span>
        }
        <button
          type="button"
          class="qx-button qx-button-ghost qx-button-small"
          title="Clear the recent folders"
          (click)="folders.clear()"
        >
          Clear
        </button>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2);
      min-width: 0;
    }

    .label {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .chip {
      display: inline-flex;
      align-items: center;
      min-width: 0;
      max-width: 16rem;
      border-radius: var(--qx-radius);
      background: var(--qx-surface-3);
    }

    .name {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      min-width: 0;
      min-height: var(--qx-control-small);
      padding: 0 0 0 var(--qx-space-2);
      border: 0;
      border-radius: inherit;
      background: none;
      font-size: var(--qx-type-small);
      cursor: pointer;
    }

    .name span {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class ProjectFolderComponent {
  /**
   * `RecentFolders` is not provided in the root, so an injector above this component has to supply
   * it. Its list starts empty and nothing here calls `load()`, so recent folders show only after
   * another user of the same instance has loaded them.
   */
  protected readonly folders = inject(RecentFolders);

  /** Empty for none. */
  readonly path = input.required<string>();
  readonly recentLabel = input('Use a recent folder:');
  readonly pathChange = output<string>();
  /** The user removes a recent folder. */
  readonly forget = output<RecentFolder>();

  /**
   * Falls back to the whole path when no folder name can be taken from it, so that a chosen folder
   * still has text to click.
   */
  protected readonly name = computed(() => folderName(this.path()) || this.path());
  /**
   * The service keeps the last used folder first, so the cut leaves the five latest. With eight
   * stored, three stay out of sight, but Clear still applies to the whole history.
   */
  protected readonly recent = computed(() => this.folders.recentFolders().slice(0, 5));

  protected async pick(): Promise<void> {
    const folder = await this.folders.pick();
    // `pick()` gives an empty text when the user chose no folder. Emitting that would mean "no
    // folder" to the parent and drop the current one, so a falsy result leaves the path as it was.
    if (folder) this.pathChange.emit(folder);
  }
}
