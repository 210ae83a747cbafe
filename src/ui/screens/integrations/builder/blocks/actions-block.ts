/*
 * Lists the connector's requests from the manifest's `operations` and lets one at a time be added,
 * changed or removed. The base class opens the form, follows its entry and saves; this class tells
 * it which list to use, how an entry becomes a form and how a form goes back into the manifest
 * text.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component } from '@angular/core';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import {
  type ActionForm,
  actionToForm,
  applyActionForm,
  methodAllowsPagination,
} from '../manifest/action';
import { ActionFormComponent } from './action-form';
import { ManifestListBlock } from './manifest-list-block';

const PERMISSIONS = {
  read: { label: 'read', tone: '' },
  write: { label: 'write', tone: 'qx-tone-warning' },
  destructive: { label: 'deletes data', tone: 'qx-tone-danger' },
} as const;

/** The requests that the connector can make. Each is an action of workflows. */
@Component({
  selector: 'qx-actions-block',
  imports: [ActionFormComponent, IconButtonComponent, IconComponent, NgTemplateOutlet],
  templateUrl: './actions-block.html',
  styleUrl: './block.css',
})
export class ActionsBlockComponent extends ManifestListBlock<ActionForm> {
  protected readonly counted = counted;
  protected readonly list = 'operations';
  protected readonly toForm = actionToForm;
  protected readonly permissions = PERMISSIONS;

  /**
   * `index` is null for a new action and -1 for one that has left the list since its form was
   * opened. Pagination typed under one method stays in the form after a switch to a method without
   * it, so it is dropped here.
   */
  protected applyForm(manifestText: string, form: ActionForm, index: number | null): string {
    // Another request type may have hidden it.
    const pagination = methodAllowsPagination(form.method) ? form.pagination : null;
    return applyActionForm(manifestText, { ...form, pagination }, index);
  }

  protected deleteAction(index: number, name: string): void {
    // The base class asks first, then looks the entry up again, as the list may have changed
    // meanwhile.
    void this.remove(
      index,
      {
        title: `Remove "${name}"?`,
        message:
          'Workflows that already use this action will stop working when they run the new version of this connector.',
        confirmText: 'Remove action',
      },
      'Not Removed',
    );
  }
}
