/*
 * Provides the title, the save label and the action menu at the top of the workflow editor. They
 * are computed from OpenWorkflow, so they follow the selected id, the tab and unsaved edits. Each
 * menu entry carries its own action, and run finds the entry by its id and calls it. The actions
 * themselves belong to WorkflowActions and WorkflowSaving.
 */
import { Component, computed, inject } from '@angular/core';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { RecordHeaderComponent } from '../../../kit/page/record-header';
import { type EditorTab, OpenWorkflow } from './open-workflow';
import { WorkflowActions } from './workflow-actions';
import { WorkflowSaving } from './workflow-saving';

/**
 * Typed over every editor tab, so a new tab needs a label here before the code compiles.
 */
const SAVE_LABELS: Readonly<Record<EditorTab, string>> = {
  steps: 'Save steps',
  details: 'Save details',
  variables: 'Save variables',
  contract: 'Save contract',
  secrets: 'Save workflow',
};

interface HeaderAction extends ActionMenuItem {
  readonly run: () => unknown;
}

/** The name of the workflow, and what can be done with it as a whole. */
@Component({
  selector: 'qx-editor-header',
  imports: [ActionMenuComponent, AiAvailabilityDirective, IconComponent, RecordHeaderComponent],
  templateUrl: './editor-header.html',
  styleUrl: './editor-header.css',
})
export class EditorHeaderComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly actions = inject(WorkflowActions);
  protected readonly saving = inject(WorkflowSaving);

  /**
   * A new workflow keeps its fixed title even after a name was typed. For others, an empty name
   * falls back as well as a missing model, which is why this uses || and not ??.
   */
  protected readonly title = computed(() => {
    if (this.open.isNew()) return 'New Workflow';
    return this.open.model()?.name || 'Edit Workflow';
  });
  protected readonly saveLabel = computed(() => SAVE_LABELS[this.open.tab()]);
  protected readonly saveKeys = formatShortcutLabel('mod+S');

  protected readonly menu = computed((): readonly HeaderAction[] => {
    const id = this.open.selectedId();
    const { actions, saving } = this;
    // Shared by Release and Publish, which work on the stored state: with unsaved edits or no
    // stored id they are disabled.
    const whenStored = {
      disabled: id === null || this.open.dirty(),
      hint: 'For the workflow as it is saved',
    };
    const sandbox: HeaderAction = {
      id: 'sandbox',
      label: 'Expression Sandbox',
      icon: 'code',
      run: () => actions.openSandbox(),
    };
    const release: HeaderAction = {
      id: 'release',
      label: 'Release',
      icon: 'rocket',
      ...whenStored,
      run: () => actions.openPromotion(),
    };
    const publish: HeaderAction = {
      id: 'publish',
      label: 'Publish',
      icon: 'store',
      ...whenStored,
      run: () => actions.publishToMarketplace(),
    };
    const reset: HeaderAction = {
      id: 'reset',
      label: 'Reset to default',
      icon: 'undo',
      startsGroup: true,
      disabled: saving.saving(),
      run: () => saving.resetDefault(),
    };
    const remove: HeaderAction = {
      id: 'delete',
      label: 'Delete',
      icon: 'trash',
      danger: true,
      startsGroup: true,
      run: () => saving.remove(),
    };
    // Without a stored id there is nothing to release, reset or delete; Publish is listed but
    // disabled through whenStored. With an id there are four entries, and the last one depends on
    // it: the default workflow gets Reset, any other gets Delete.
    if (id === null) return [sandbox, publish];
    return [sandbox, release, publish, id === DEFAULT_WORKFLOW_ID ? reset : remove];
  });

  /**
   * Looks the entry up in the current menu, so an id that is not in it does nothing. A result or
   * promise of the action is dropped.
   */
  protected run(id: string): void {
    void this.menu()
      .find((item) => item.id === id)
      ?.run();
  }
}
