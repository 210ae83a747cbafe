/*
 * Lets the user put together a list of projects, shown as removable badges with a searchable
 * picker below. The selection belongs to the parent: adding and removing only emit a new array,
 * and the badges change once the parent passes it back in. The projects on offer come from
 * ProjectStore, are loaded each time the picker opens, and leave out those already chosen.
 */
import { Component, computed, inject, input, output, signal } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { failureText } from '../../../services/failure-text';
import { ProjectStore } from '../../../services/project-store';
import type { ProjectToProcess } from './task-draft';

/** The projects that a workflow goes through one by one. */
@Component({
  selector: 'qx-projects-to-process',
  imports: [IconButtonComponent, IconComponent, SearchFieldComponent],
  template: `
    <div class="chosen">
      @for (project of selected(); track project.id) {
        <span class="qx-badge" [title]="project.workspaceRoot">
          {{ project.name }}
          <button
            qxIconButton="x"
            small
            [size]="12"
            [label]="'Remove ' + project.name"
            (click)="removeProjectFromSelection(project.id)"
          ></button>
        </span>
      }
      <button
        type="button"
        class="qx-button"
        [attr.aria-expanded]="projectPickerOpen()"
        (click)="toggleProjectPicker()"
      >
        <qx-icon name="plus" [size]="15" />Add projects
      </button>
    </div>
    @if (projectPickerOpen()) {
      <div class="picker">
        <qx-search-field
          label="Filter projects"
          placeholder="Filter projects…"
          [(value)]="projectPickerFilter"
          (keydown.enter)="$event.preventDefault()"
        />
        <div class="projects">
          @if (store.loading()) {
            <p>Loading projects…</p>
          } @else if (failure()) {
            <p role="alert">{{ failure() }}</p>
          } @else {
            @for (project of matches(); track project.id) {
              <button
                type="button"
                class="qx-popover-item"
                (click)="addProjectToSelection(project)"
              >
                <span>{{ project.name }}</span>
                <small>{{ project.workspaceRoot }}</small>
              </button>
            } @empty {
              <p>{{ store.projects().length > 0 ? 'No project matches.' : 'No projects yet.' }}</p>
            }
          }
        </div>
      </div>
    }
  `,
  styles: `
    .chosen {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2);
    }

    .qx-badge {
      min-height: var(--qx-control-small);
      padding-inline-end: 0;
      font-size: var(--qx-type-small);
    }

    .picker {
      margin-top: var(--qx-space-2);
      padding: var(--qx-space-2);
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }

    .projects {
      max-height: 11rem;
      margin-top: var(--qx-space-1);
      overflow: auto;
      font-size: var(--qx-type-control);
    }

    p {
      padding: var(--qx-space-2);
      color: var(--qx-text-muted);
    }

    small {
      min-width: 0;
      overflow: hidden;
      color: var(--qx-text-muted);
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class ProjectsToProcessComponent {
  protected readonly store = inject(ProjectStore);

  /**
   * Read only here. The badges are drawn from it and not from the store, so they show even before
   * any project has loaded.
   */
  readonly selected = input.required<readonly ProjectToProcess[]>();
  /**
   * Carries the whole new selection, not just the project that was added or removed.
   */
  readonly selectedChange = output<ProjectToProcess[]>();

  protected readonly projectPickerOpen = signal(false);
  /**
   * Kept when the picker closes, so opening it again shows the same filter.
   */
  protected readonly projectPickerFilter = signal('');
  /**
   * Empty means no failure. The template looks at the store's loading state first, then at this,
   * and lists projects only when neither applies.
   */
  protected readonly failure = signal('');
  /**
   * Worked out again when the filter, the selection or the store's projects change, so a project
   * leaves the picker once it is selected and returns once it is removed.
   */
  protected readonly matches = computed(() => {
    // Surrounding spaces and case do not count. An empty filter matches every project, since each
    // text includes the empty string.
    const wanted = this.projectPickerFilter().trim().toLowerCase();
    const chosen = new Set(this.selected().map(({ id }) => id));
    // Name and folder are searched as one text. The line break between them stops a match from
    // running across both: with the name "web" and the folder "/srv/web", typing "b/s" finds
    // nothing, while "srv" finds the project.
    return this.store
      .projects()
      .filter(
        ({ id, name, workspaceRoot }) =>
          !chosen.has(id) && `${name}\n${workspaceRoot}`.toLowerCase().includes(wanted),
      );
  });

  protected toggleProjectPicker(): void {
    this.projectPickerOpen.update((open) => !open);
    // Read after the update, so this loads on opening and not on closing. Loading each time also
    // gives a failed load another try when the picker is reopened.
    if (this.projectPickerOpen()) void this.load();
  }

  protected addProjectToSelection({ id, name, workspaceRoot }: ProjectToProcess): void {
    // Copies just the three fields, so whatever else the store's project carries does not reach
    // the parent. Order of adding is kept. There is no check for duplicates here; matches prevents
    // them by hiding chosen projects.
    this.selectedChange.emit([...this.selected(), { id, name, workspaceRoot }]);
  }

  protected removeProjectFromSelection(id: string): void {
    // An id that is not in the selection emits an equal copy.
    this.selectedChange.emit(this.selected().filter((project) => project.id !== id));
  }

  private async load(): Promise<void> {
    // Clears the message of an earlier attempt, which would otherwise still be shown after a load
    // that succeeds.
    this.failure.set('');
    try {
      await this.store.loadAll();
    } catch (error) {
      this.failure.set(failureText(error, 'The projects could not be loaded.'));
    }
  }
}
