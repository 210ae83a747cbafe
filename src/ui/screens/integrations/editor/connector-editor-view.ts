/*
 * Shows the connector that ConnectorEditor holds and binds the keyboard to it: save, undo and
 * redo, and Escape to leave. The draft and the stored record live in that service, which must have
 * a connector open before this component is created, because the first focus is chosen in the
 * constructor. Publishing, endpoint import, endpoint tests and managed sign-in are provided here,
 * so they last as long as the component does.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, ElementRef, afterNextRender, computed, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { useUndoKeys } from '../../../services/editing/undo-keys';
import { ConnectorRemoval } from '../usages/connector-removal';
import { ApiConnectors } from '../list/api-connectors';
import { BasicsTabComponent } from './basics-tab';
import { ConnectorEditor } from './connector-editor';
import { ConnectorPublishing } from './connector-publishing';
import { EndpointImport } from './endpoints/endpoint-import';
import { EndpointTests } from './endpoints/endpoint-tests';
import { EndpointsTabComponent } from './endpoints/endpoints-tab';
import { ManagedSignIn } from './sign-in/managed-sign-in';
import { SignInTabComponent } from './sign-in/sign-in-tab';

/** Edits one API connector, or makes a new one. */
@Component({
  selector: 'qx-connector-editor',
  imports: [
    BasicsTabComponent,
    EndpointsTabComponent,
    IconButtonComponent,
    IconComponent,
    PageHeaderComponent,
    SignInTabComponent,
    TabDirective,
    TabsDirective,
  ],
  providers: [ConnectorPublishing, EndpointImport, EndpointTests, ManagedSignIn],
  host: { '(document:keydown.escape)': 'onEscape($event)' },
  templateUrl: './connector-editor-view.html',
  styleUrl: './connector-editor-view.css',
})
export class ConnectorEditorComponent {
  protected readonly editor = inject(ConnectorEditor);
  protected readonly publishing = inject(ConnectorPublishing);
  private readonly connectors = inject(ApiConnectors);
  private readonly removal = inject(ConnectorRemoval);
  private readonly dialogs = inject(Dialog);

  protected readonly saveKeys = formatShortcutLabel('mod+S');
  /**
   * A stored connector whose name was emptied reads 'Edit Integration', while an unsaved one stays
   * 'New Integration' whatever its draft is called.
   */
  protected readonly title = computed(() =>
    this.editor.stored() ? this.editor.draft()?.name || 'Edit Integration' : 'New Integration',
  );
  /**
   * Matches the check at the start of the editor's save. The shortcut calls save directly and
   * relies on that check, not on this signal.
   */
  protected readonly canSave = computed(
    () => !this.editor.saving() && Boolean(this.editor.draft()?.name.trim()),
  );

  constructor() {
    // It reads what is stored of the sign-in, and a save needs that on every tab.
    inject(ManagedSignIn);
    useScreenKeys({ 'mod+s': () => void this.editor.save() });
    useUndoKeys(this.editor);
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // A new connector begins with its name. The list may have been scrolled down.
    const start = this.editor.stored() ? '[role=tab][aria-selected=true]' : 'input';
    // The tabs and inputs are not in the DOM until the template has rendered. The focus must not
    // scroll, or it would undo the scroll to the top just before it.
    afterNextRender(() => {
      element.scrollIntoView({ block: 'start' });
      element.querySelector<HTMLElement>(start)?.focus({ preventScroll: true });
    });
  }

  /** Back to the list. Fields keep the key, and so do menus and dialogs. */
  protected onEscape({ target, defaultPrevented }: Event): void {
    if (defaultPrevented || this.dialogs.openDialogs.length > 0) return;
    const isField = target instanceof HTMLElement && target.matches('input, textarea');
    // Leaving asks first when there are unsaved edits, so the key alone loses nothing.
    if (!isField) void this.editor.leave();
  }

  protected async remove(): Promise<void> {
    const stored = this.editor.stored();
    // Unless the removal went through, the editor stays open with its draft.
    if (!stored || !(await this.removal.remove('api', stored))) return;
    // Closes without the question about unsaved edits, since the record they belonged to is gone.
    this.editor.close();
    // The removal already succeeded by now, so a list that fails to load is not reported as a
    // failure of it.
    await this.connectors.load().catch(() => undefined);
  }
}
