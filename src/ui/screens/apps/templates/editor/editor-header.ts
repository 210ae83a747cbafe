/*
 * Feeds the header of the template editor with the design modes, the shortcut labels and a menu of
 * actions on the whole template. The menu is derived from the shared `OpenTemplate`, so its
 * entries appear or are disabled as the template is stored, edited or locked. A chosen id is
 * looked up in that same menu and the function of its entry runs. Publishing works on the stored
 * record, not on the draft.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../../../kit/keyboard/platform';
import type { PublishDialogData } from '../../../../kit/marketplace/publish-dialog';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { RecordHeaderComponent } from '../../../../kit/page/record-header';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { type DesignMode, OpenTemplate } from './open-template';
import { TemplateAi } from './template-ai';

interface HeaderAction extends ActionMenuItem {
  /**
   * May return a promise. Nobody waits for the result, so an action has to report its own
   * failures.
   */
  readonly run: () => unknown;
}

/** A narrow window shows the first word alone. */
const MODES: readonly { readonly id: DesignMode; readonly label: readonly [string, string] }[] = [
  { id: 'visual', label: ['Visual', 'Designer'] },
  { id: 'ai', label: ['AI', 'Generate'] },
  { id: 'advanced', label: ['Advanced', 'Editor'] },
];

/** What can be done with the template as a whole. */
@Component({
  selector: 'qx-template-editor-header',
  imports: [ActionMenuComponent, IconButtonComponent, RecordHeaderComponent],
  templateUrl: './editor-header.html',
  styleUrl: './editor-header.css',
})
export class TemplateEditorHeaderComponent {
  protected readonly open = inject(OpenTemplate);
  private readonly ai = inject(TemplateAi);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  protected readonly modes = MODES;
  /**
   * These are texts to show; no key is bound here.
   */
  protected readonly saveKeys = formatShortcutLabel('mod+S');
  protected readonly undoKeys = formatShortcutLabel('mod+Z');
  protected readonly redoKeys = formatShortcutLabel('mod+shift+Z');

  protected readonly menu = computed((): readonly HeaderAction[] => {
    const update: HeaderAction = {
      id: 'update',
      label: 'Update with AI',
      icon: 'sparkles',
      disabled: this.open.locked(),
      // Changes the draft, so the entry is disabled while the template is locked. It is the one
      // action that a template without an id has too.
      run: () => this.ai.updateWithAi(),
    };
    // Without an id nothing has been stored, so there is nothing to publish or delete yet.
    if (!this.open.id()) return [update];
    return [
      update,
      {
        id: 'publish',
        label: 'Publish to Marketplace',
        icon: 'store',
        disabled: this.open.dirty(),
        hint: 'For the template as it is saved',
        // Sends the stored record. The entry is disabled while the draft is dirty, since the user
        // would otherwise publish something else than what the editor shows.
        run: () => this.publishToMarketplace(),
      },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        danger: true,
        startsGroup: true,
        run: () => this.open.remove(),
      },
    ];
  });

  protected run(id: string): void {
    // Reads the menu as it is now, so an id that is no longer offered does nothing.
    void this.menu()
      .find((item) => item.id === id)
      ?.run();
  }

  private async publishToMarketplace(): Promise<void> {
    // Searches the templates that the store has loaded, and opens nothing if the id is not among
    // them.
    const record = this.open.recordOf(this.open.id());
    if (!record) return;
    const { id, name, description, template, presentation } = record;
    try {
      // Loaded when it is first needed; the import at the top brings in a type only, which leaves
      // no code behind. A dynamic import can reject, so it stands inside the `try`.
      const { PublishToMarketplaceDialogComponent } =
        await import('../../../../kit/marketplace/publish-dialog');
      this.dialog.open(PublishToMarketplaceDialogComponent, {
        ariaLabel: 'Publish template to marketplace',
        data: {
          type: 'TEMPLATE',
          name,
          description,
          payloadJson: JSON.stringify({ name, description, template, presentation }),
          resourceId: id,
        } satisfies PublishDialogData,
      });
    } catch (error) {
      this.toasts.error(failureText(error, 'This could not be opened.'));
    }
  }
}
