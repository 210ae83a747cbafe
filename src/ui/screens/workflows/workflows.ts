/*
 * Shows the stored workflows and offers the ways to add to them. The page itself holds little:
 * list state, row actions and additions live in three services that it provides, so each opened
 * page gets its own and they end with it. The workflow store comes from further up and outlives
 * the page, which lets a draft left there reach the editor. Building the page starts the first
 * load, and later loads follow the user's refresh or an applied sync.
 */
import { Component, DestroyRef, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

import { RunsButtonComponent } from '../../kit/activity/history/runs-button';
import { AiAvailabilityDirective } from '../../kit/ai/ai-availability';
import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { CollectionComponent } from '../../kit/collection/collection-view';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { CardDirective, ColumnDirective } from '../../kit/collection/templates';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { OpenGalleryDirective } from '../../kit/marketplace/open-gallery';
import { ActionMenuComponent } from '../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { MomentPipe } from '../../kit/time/moment';
import { SyncRefreshService } from '../../services/sync-refresh';
import { WorkflowStore } from '../../services/workflow-store';
import { openStepDefaults } from '../settings/step-defaults/open-step-defaults';
import { NewWorkflows } from './list/new-workflows';
import { WorkflowCardComponent } from './list/workflow-card';
import { categoryOf } from './list/workflow-filters';
import { WorkflowListView } from './list/workflow-list-view';
import { WorkflowRowActions } from './list/workflow-row-actions';

/** What is wanted now and then. */
const MORE_ITEMS: readonly ActionMenuItem[] = [
  { id: 'import', label: 'Import from a file', icon: 'upload' },
  { id: 'receive', label: 'Receive Encrypted', icon: 'shield' },
  { id: 'channels', label: 'Notification Channels', icon: 'bell', startsGroup: true },
];

/** The stored workflows, and the ways to get new ones. */
@Component({
  selector: 'qx-workflows',
  imports: [
    ActionMenuComponent,
    AiAvailabilityDirective,
    CardDirective,
    CollectionComponent,
    ColumnDirective,
    IconButtonComponent,
    IconComponent,
    MomentPipe,
    OpenGalleryDirective,
    PageHeaderComponent,
    RefreshButtonComponent,
    RouterLink,
    RunsButtonComponent,
    StatusBadgeComponent,
    WorkflowCardComponent,
  ],
  providers: [NewWorkflows, WorkflowListView, WorkflowRowActions],
  templateUrl: './workflows.html',
  styleUrl: './workflows.css',
})
export default class WorkflowsComponent {
  protected readonly view = inject(WorkflowListView);
  protected readonly actions = inject(WorkflowRowActions);
  protected readonly additions = inject(NewWorkflows);
  protected readonly store = inject(WorkflowStore);

  private readonly router = inject(Router);

  /**
   * Templates reach members of the class and not constants of the module, so this one and the
   * three below are handed through.
   */
  protected readonly moreItems = MORE_ITEMS;
  protected readonly newKeys = formatShortcutLabel('mod+N');
  protected readonly defaultId = DEFAULT_WORKFLOW_ID;
  protected readonly categoryOf = categoryOf;

  constructor() {
    // Registered in the constructor, as is the sync listener, because inject() works only while
    // the component is being built.
    useScreenKeys({ 'mod+n': () => void this.additions.create() });
    const refresh = () => void this.view.refresh();
    // Workflows that arrive by sync change the stored list behind the page's back, so it loads
    // again. The DestroyRef ties this to the life of the page.
    inject(SyncRefreshService).whenApplied(['workflows'], refresh, inject(DestroyRef));
    refresh();
    openStepDefaults();
  }

  /**
   * The ids are those of MORE_ITEMS. The last branch takes whatever is neither 'import' nor
   * 'receive', so a new item needs a branch of its own or it would open the notification channels.
   */
  protected runMore(id: string, chooser: HTMLInputElement): void {
    // Nothing is awaited before this, because browsers open a file chooser only close to an action
    // of the user. The chosen file arrives later, with the change event of the input.
    if (id === 'import') chooser.click();
    else if (id === 'receive') void this.additions.openP2pImport();
    else void this.router.navigateByUrl('/workflows/notification-channels');
  }
}
