/*
 * Offers the user's actions on a template: the entries of its menu, and the methods behind them
 * that navigate, copy, delete or have a template written. Data goes through `AppStore`, while
 * `TemplateListView` tells what uses a template, whether that is known, and which collection a new
 * one joins. Deleting passes two refusals and a confirmation before the store is touched. Failures
 * of the store are left to the toast service, which gets the work as a callback with a title for
 * the failure.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { AppTemplateDefinition } from '#shared/records/app';

import type { RecordAction, RecordActions } from '../../../../kit/collection/record-actions';
import { ConfirmService } from '../../../../kit/confirm/confirm';
import { AiAvailabilityService } from '../../../../services/ai-availability';
import { AppStore } from '../../../../services/app-store';
import { ToastService } from '../../../../services/toast';
import { openTemplateGenerateDialog } from '../../drafting/open-template-generate-dialog';
import { TemplateListView } from './template-list-view';

/** What the user can do with the templates of the list, and the ways to get new ones. */
@Injectable()
export class TemplateActions implements RecordActions<AppTemplateDefinition> {
  private readonly store = inject(AppStore);
  private readonly view = inject(TemplateListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly availability = inject(AiAvailabilityService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  /**
   * Goes to `toasts.once` with the work and is read by `menuItems`, which disables Duplicate as
   * long as it is true.
   */
  private readonly copying = signal(false);

  menuItems(template: AppTemplateDefinition): readonly RecordAction[] {
    const { id } = template;
    // Read once for the whole menu, so that the disabled state and the hint of Delete can't
    // disagree.
    const mayDelete = this.view.usageReliable();
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(template) },
      {
        id: 'duplicate',
        label: 'Duplicate',
        icon: 'copy',
        disabled: this.copying(),
        run: () => this.duplicateTemplate(id),
      },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        startsGroup: true,
        disabled: !mayDelete,
        hint: mayDelete ? 'Delete template' : 'Refresh usage dependencies before deleting',
        run: () => this.deleteTemplate(id),
      },
    ];
  }

  /**
   * Starts the import without waiting for it. The module stays in the module cache, so a later
   * import of the editor needn't fetch it again.
   */
  preload(): void {
    void import('../editor/app-template-editor');
  }

  async open({ id }: AppTemplateDefinition): Promise<void> {
    await this.router.navigate(['/apps/templates', id, 'edit']);
  }

  /** It belongs to the collection that is shown. */
  async create(): Promise<void> {
    const collection = this.view.collectionName();
    await this.router.navigate(['/apps/templates/new'], { queryParams: { collection } });
  }

  /** Templates are deleted one by one. */
  removeSelected(): void {}

  async duplicateTemplate(id: string): Promise<void> {
    await this.toasts.once(this.copying, 'Template Not Duplicated', async () => {
      const copy = await this.store.duplicateTemplate(id);
      this.toasts.success('Template Duplicated', `"${copy.name}" is ready to edit.`);
    });
  }

  async deleteTemplate(id: string): Promise<void> {
    // Looked up before the removal, because the message of success still needs the name when the
    // template has left the store.
    const name = this.store.templates().find((template) => template.id === id)?.name;
    const shown = name === undefined ? 'This template' : `"${name}"`;
    // Must come before the count: a template without a usage entry counts as 0, which would look
    // unused when the usage was not loaded at all.
    if (!this.view.usageReliable()) {
      const body = 'Refresh template dependencies before deleting this template.';
      return this.toasts.warning('Usage Verification Required', body);
    }
    // One app and two workflows count as 3 and end here, before the user is asked to confirm
    // anything.
    if (this.view.usageCount(id) > 0) {
      const usage = this.view.usageLabel(id);
      const body = `${shown} is used by ${usage}. Remove those references before deleting.`;
      return this.toasts.warning('Template In Use', body);
    }
    const agreed = await this.confirmations.confirm({
      title: 'Delete template?',
      message: `${shown} will be permanently deleted. This cannot be undone.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.orTell('Template Not Deleted', async () => {
      await this.store.removeTemplate(id);
      const body = name === undefined ? 'The template was removed.' : `${shown} was removed.`;
      this.toasts.success('Template Deleted', body);
    });
  }

  async generateWithAi(): Promise<void> {
    if (!(await this.availability.ensureConfigured())) return;
    await this.toasts.orTell('Template Not Saved', async () => {
      const written = await openTemplateGenerateDialog(this.dialog, this.store);
      // A dialog that gives nothing back saves nothing. Otherwise the editor opens with what the
      // store returned, as its route needs the id of the saved template.
      if (written) await this.open(await this.store.upsertTemplate(written));
    });
  }
}
