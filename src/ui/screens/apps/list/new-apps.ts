/*
 * Brings new apps in by three ways: an empty editor, a generating dialog, or an imported bundle.
 * The first two end on the editor page of the app, while an import stays in the list and refreshes
 * it. That needs the AppListView of the same page, which is injectable but not provided in root,
 * so both have to be provided together.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { AiAvailabilityService } from '../../../services/ai-availability';
import { AppStore } from '../../../services/app-store';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import { openAppGenerateDialog } from '../drafting/open-app-generate-dialog';
import { AppListView } from './app-list-view';

/** The ways in which apps come into the list. */
@Injectable()
export class NewApps {
  private readonly store = inject(AppStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly view = inject(AppListView);
  private readonly availability = inject(AiAvailabilityService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  /**
   * Handed to toasts.once() as a signal for the import; nothing in this class sets it directly.
   */
  readonly importing = signal(false);

  async create(): Promise<void> {
    await this.router.navigateByUrl('/apps/new');
  }

  async generate(): Promise<void> {
    // Asked before the dialog opens; without a configured AI nothing more happens here.
    if (!(await this.availability.ensureConfigured())) return;
    await this.toasts.orTell('App Not Generated', async () => {
      const app = await openAppGenerateDialog(this.dialog, this.store, this.workflows);
      // The dialog may end without an app, and then the user stays where they are.
      if (app) await this.router.navigate(['/apps', app.id, 'edit']);
    });
  }

  /** The main process asks for the file, and shows what is in it. */
  async importBundle(): Promise<void> {
    await this.toasts.once(this.importing, 'App Not Imported', async () => {
      // Without a result the list is not loaded again and no success is told.
      if (!(await this.store.importBundle())) return;
      await this.view.refresh();
      // Goes to the first page only after the refresh, when the imported app can be among the
      // records; the list is ordered by last change.
      this.view.pages.goTo(1);
      const body = 'The app, form, workflow, and templates are ready to use.';
      this.toasts.success('App Imported', body);
    });
  }
}
