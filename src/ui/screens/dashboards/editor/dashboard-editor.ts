/*
 * Loads the dashboard named in the address into an OpenDashboard and lets the user alter, save and
 * leave it. The services listed as providers are made anew for this component and shared with the
 * parts in its view, so header, sections and saving work on the same draft. The constructor ties
 * that draft to the guard against lost edits, the undo keys, the save shortcut and Escape. A save
 * stays on the page when it comes from the shortcut, and goes on to exitAddress() when it comes
 * through finish().
 */
import {
  Component,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  untracked,
} from '@angular/core';
import { Router } from '@angular/router';

import type { DashboardWidget } from '#shared/dashboards/definition';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { LockedNoticeComponent } from '../../../kit/marketplace/locked-notice';
import { PageStateComponent } from '../../../kit/page/page-state';
import { useUndoKeys } from '../../../services/editing/undo-keys';
import { ToastService } from '../../../services/toast';
import { holdEdits } from '../../../services/unsaved-edits';
import { OutageNoticesComponent } from '../view/outage-notices';
import { DashboardActions } from './dashboard-actions';
import { DashboardSaving } from './dashboard-saving';
import { DashboardEditorHeaderComponent } from './editor-header';
import { EditorSectionComponent } from './editor-section';
import { OpenDashboard } from './open-dashboard';
import { SectionEdits } from './section-edits';
import { SelectionBarComponent } from './selection-bar';
import { TileDrag } from './tile-drag';
import { tileKeys } from './tile-keys';
import { WidgetEdits } from './widget-edits';

/** Changes a stored dashboard in place, with its data in view. */
@Component({
  selector: 'qx-dashboard-editor',
  imports: [
    DashboardEditorHeaderComponent,
    EditorSectionComponent,
    LockedNoticeComponent,
    OutageNoticesComponent,
    PageStateComponent,
    SelectionBarComponent,
  ],
  providers: [
    DashboardActions,
    DashboardSaving,
    OpenDashboard,
    SectionEdits,
    TileDrag,
    WidgetEdits,
  ],
  host: { '(keydown.escape)': 'deselect($event)' },
  templateUrl: './dashboard-editor.html',
  styleUrl: './dashboard-editor.css',
})
export default class DashboardEditorComponent {
  /** From the address. */
  readonly id = input.required<string>();
  /** The id of the dashboard from whose editor the user came, from the address too. */
  readonly parent = input<string>();

  protected readonly open = inject(OpenDashboard);
  protected readonly actions = inject(DashboardActions);
  protected readonly saving = inject(DashboardSaving);
  private readonly sections = inject(SectionEdits);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);

  /**
   * Until the dashboard is loaded, or if it does not list this parent, a general name stands in,
   * so the way back works by the id alone. With ?parent=p this gives p as 'parent dashboard' first
   * and its real name afterwards.
   */
  protected readonly parentEditor = computed(() => {
    const id = this.parent();
    if (!id) return undefined;
    const known = this.open.dashboard()?.parentDashboards.find((each) => each.id === id);
    return known ?? { id, name: 'parent dashboard' };
  });
  /**
   * The parent's editor comes first, then the list if the dashboard is missing, then its own page:
   * /dashboards/p/edit, /dashboards or /dashboards/d1.
   */
  protected readonly exitAddress = computed(() => {
    const parent = this.parentEditor();
    if (parent) return `/dashboards/${parent.id}/edit`;
    return this.open.isMissing() ? '/dashboards' : `/dashboards/${this.id()}`;
  });
  protected readonly onKey = tileKeys((widget) => this.actions.openSettings(widget));

  constructor() {
    holdEdits({
      unsaved: computed(() =>
        this.open.dirty() ? `“${this.open.dashboard()?.name || 'This dashboard'}”` : undefined,
      ),
      // A change of the query alone is no departure: /dashboards/d1/edit?parent=p is cut to
      // /dashboards/d1/edit before the comparison. The id is encoded because it stands encoded in
      // the address.
      keepsAt: (url) => url.split('?')[0] === `/dashboards/${encodeURIComponent(this.id())}/edit`,
      questionAt: () => ({
        message:
          'This dashboard has edits that have not been saved. Leaving the editor will discard them.',
        confirmText: 'Discard',
      }),
    });
    effect(() => {
      // Read outside untracked(), the id is the one signal that starts a load again. Signals that
      // load() reads on its way would otherwise become triggers too.
      const id = this.id();
      untracked(() => void this.open.load(id));
    });
    useUndoKeys(this.open.editing);
    useScreenKeys({ 'mod+s': () => void this.saveAndStay() });
    escapeLeadsTo(() => (this.open.dirty() ? undefined : this.exitAddress()));
  }

  /** Before Escape leaves the page. */
  protected deselect(event: Event): void {
    // Passes over an Escape that something deeper has already used, and marks the one it uses
    // itself in the same way. With nothing selected the key is left untouched.
    if (!this.open.selected() || event.defaultPrevented) return;
    event.preventDefault();
    this.open.selectedId.set(undefined);
  }

  /** Shows the result, or goes back to the editor from which the user came. */
  protected async finish(): Promise<void> {
    const parent = this.parentEditor();
    // A save that is refused, fails or finds another one running answers false, and the user stays
    // with the edits.
    if (!(await this.saving.save())) return;
    if (parent) this.toasts.success('Sub-dashboard saved', `Back to ${parent.name}.`);
    await this.router.navigateByUrl(this.exitAddress());
  }

  protected addSection(): void {
    const id = this.sections.add();
    // The title field exists only once the new section is drawn. The injector is handed over
    // because this method runs outside an injection context.
    afterNextRender(
      () => {
        const title = document.querySelector<HTMLInputElement>(`[data-section-title="${id}"]`);
        title?.select();
        title?.scrollIntoView({ block: 'center' });
      },
      { injector: this.injector },
    );
  }

  protected openSettings(widget: DashboardWidget): void {
    void this.actions.openSettings(widget);
  }

  protected async openSubDashboard(id: string): Promise<void> {
    const dashboard = this.open.dashboard();
    if (!dashboard) return;
    if (this.open.dirty()) {
      const agreed = await this.confirmations.confirm({
        title: 'Save this layout first?',
        message: 'This dashboard has unsaved edits. Save them and open the sub-dashboard’s layout?',
        confirmText: 'Save and open',
      });
      if (!agreed || !(await this.saving.save())) return;
    }
    // The query comes back as the parent input of the editor that opens, which leads the user here
    // again after its save.
    await this.router.navigate(['/dashboards', id, 'edit'], {
      queryParams: { parent: dashboard.id },
    });
  }

  private async saveAndStay(): Promise<void> {
    if (await this.saving.save()) this.toasts.success('Dashboard saved');
  }
}
