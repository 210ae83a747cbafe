/*
 * Offers the saved views beside the task list: applying one copies its filters into the list, and
 * one small editor serves both creating and renaming. The store owns the views and the list owns
 * the current filters; this component holds only the id of the active view and the state of the
 * editor. Whether the active view differs from the list is derived from those two sources. Errors
 * from the store while the editor is submitted are shown in the editor, which then stays open.
 */
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { counted } from '#shared/text/counted';

import { countFilters } from '../../../kit/collection/filters';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { isSameFilters } from '../list/task-filters';
import { TaskListView } from '../list/task-list-view';
import type { SavedView } from './saved-view';
import { TaskSavedViewsStore } from './saved-views-store';

/** The user's own views of the list, each one click away. */
@Component({
  selector: 'qx-saved-views',
  imports: [IconButtonComponent, IconComponent],
  host: { role: 'group', 'aria-label': 'Saved views', '[class.row]': 'hasRow()' },
  templateUrl: './saved-views.html',
  styleUrl: './saved-views.css',
})
export class SavedViewsComponent {
  protected readonly store = inject(TaskSavedViewsStore);
  private readonly list = inject(TaskListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly injector = inject(Injector);
  private readonly saveButton = viewChild<ElementRef<HTMLElement>>('save');
  private readonly nameField = viewChild<ElementRef<HTMLInputElement>>('name');

  /**
   * Only the id is kept. The view is looked up in the store each time, so an update or a new name
   * shows at once, and a removed view becomes null.
   */
  private readonly activeSavedViewId = signal<string | null>(null);
  protected readonly viewEditorMode = signal<'rename' | 'create' | null>(null);
  protected readonly viewName = signal('');
  protected readonly savedViewError = signal('');

  /** A row of its own, once there is something to stand in it. */
  protected readonly hasRow = computed(
    () => this.store.views().length > 0 || this.viewEditorMode() !== null,
  );
  /** Without filters, there is no view to save. */
  protected readonly canSave = computed(() => this.hasRow() || this.list.hasActiveFilters());
  protected readonly activeSavedView = computed(
    () => this.store.views().find(({ id }) => id === this.activeSavedViewId()) ?? null,
  );
  /**
   * False without an active view. Changing the list's filters does not deselect the view, it only
   * makes it dirty.
   */
  protected readonly savedViewDirty = computed(() => {
    const view = this.activeSavedView();
    return view !== null && !isSameFilters(view.filters, this.list.filters());
  });

  protected filterCount({ filters }: SavedView): string {
    const count = countFilters(filters);
    return counted(count, 'filter');
  }

  protected applySavedView(view: SavedView): void {
    this.list.setFilters(view.filters);
    this.activeSavedViewId.set(view.id);
    this.closeEditor();
  }

  protected openCreateSavedView(): void {
    this.openEditor('create', '');
  }

  protected openRenameSavedView(): void {
    this.openEditor('rename', this.activeSavedView()?.name ?? '');
  }

  protected closeEditor(): void {
    // Applying or deleting a view also ends here with no editor open. Without this return, the
    // focus would jump to the save button then.
    if (!this.viewEditorMode()) return;
    this.viewEditorMode.set(null);
    this.savedViewError.set('');
    // Waits for the render that follows the signal changes, as the button may not be on the page
    // before it. The injector is passed because event handlers run outside an injection context.
    afterNextRender(() => this.saveButton()?.nativeElement.focus(), { injector: this.injector });
  }

  protected onName(name: string): void {
    this.viewName.set(name);
    this.savedViewError.set('');
  }

  protected submitSavedViewEditor(): void {
    this.savedViewError.set('');
    try {
      if (this.viewEditorMode() === 'rename') this.rename();
      else this.activeSavedViewId.set(this.store.create(this.viewName(), this.list.filters()).id);
      // Not reached when the store throws, so a refused name stays in the field for the user to
      // correct.
      this.closeEditor();
      this.viewName.set('');
    } catch (error) {
      this.savedViewError.set(failureText(error, 'The task view could not be saved.'));
    }
  }

  protected updateActiveSavedView({ id }: SavedView): void {
    void this.toasts.orTell('View Not Saved', () => this.store.update(id, this.list.filters()));
  }

  /**
   * `id` and `name` are taken before the wait, so the view that is deleted is the one the question
   * named, even if another was selected meanwhile.
   */
  protected async deleteActiveSavedView({ id, name }: SavedView): Promise<void> {
    const isSure = await this.confirmations.confirm({
      title: 'Delete saved view',
      message: `Delete “${name}”? Your tasks and current filters will not be changed.`,
      confirmText: 'Delete view',
      danger: true,
      icon: 'bookmark',
    });
    if (!isSure) return;
    void this.toasts.orTell('View Not Saved', () => {
      // Removal comes first: if storage refuses it, this throws, and the selection and the editor
      // stay as they were.
      this.store.remove(id);
      this.activeSavedViewId.set(null);
      this.closeEditor();
    });
  }

  private rename(): void {
    const id = this.activeSavedView()?.id;
    // Thrown inside the `try` of `submitSavedViewEditor`, so it appears in the editor like any
    // refused name.
    if (!id) throw new Error('Select a saved task view to rename.');
    this.store.rename(id, this.viewName());
  }

  private openEditor(mode: 'rename' | 'create', name: string): void {
    this.viewName.set(name);
    this.savedViewError.set('');
    this.viewEditorMode.set(mode);
    // The text can be selected only after the render has put the field and its new value on the
    // page. When renaming, typing then replaces the old name.
    afterNextRender(() => this.nameField()?.nativeElement.select(), { injector: this.injector });
  }
}
