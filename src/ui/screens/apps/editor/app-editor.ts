/*
 * The screen that creates or changes an app, and the place where its services are tied together.
 * The services are provided here, so each editor has its own set, and they share the draft held by
 * OpenApp. A change of the route's id goes to AppOpening, edits go into OpenApp, and AppSaving
 * stores them. The class itself only handles what concerns the whole screen: unsaved edits when
 * leaving, keyboard shortcuts and the maximized builder.
 */
import { A11yModule } from '@angular/cdk/a11y';
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, effect, inject, input, untracked } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { LockedNoticeComponent } from '../../../kit/marketplace/locked-notice';
import { PageStateComponent } from '../../../kit/page/page-state';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { MomentPipe } from '../../../kit/time/moment';
import { useUndoKeys } from '../../../services/editing/undo-keys';
import { holdEdits } from '../../../services/unsaved-edits';
import { AppActions } from './app-actions';
import { AppOpening } from './app-opening';
import { AppSaving } from './app-saving';
import { DragOrder } from './drag-order';
import { EditorHeaderComponent } from './editor-header';
import { AppAi } from './app-ai';
import { FormBuilder } from './form-builder';
import { FormBuilderComponent } from './form-builder-frame';
import { GeneralFieldsComponent } from './general/general-fields';
import { ReviewStepComponent } from './general/review-step';
import { WizardStepsComponent } from './general/wizard-steps';
import { LocalDrafts } from './local-drafts';
import { OpenApp } from './open-app';

const OTHER_OPENS = {
  message: 'This app has edits that have not been saved. Opening another app will discard them.',
  confirmText: 'Discard and open',
};

/** Creates an app with its form in three steps, or changes a stored one. */
@Component({
  selector: 'qx-app-editor',
  imports: [
    A11yModule,
    EditorHeaderComponent,
    FormBuilderComponent,
    GeneralFieldsComponent,
    IconComponent,
    LockedNoticeComponent,
    MomentPipe,
    PageStateComponent,
    ReviewStepComponent,
    TabDirective,
    TabsDirective,
    WizardStepsComponent,
  ],
  providers: [
    AppActions,
    AppOpening,
    AppSaving,
    DragOrder,
    AppAi,
    FormBuilder,
    LocalDrafts,
    OpenApp,
  ],
  host: { '(document:keydown.escape)': 'leaveFullScreen($event)' },
  templateUrl: './app-editor.html',
  styleUrl: './app-editor.css',
})
export default class AppEditorComponent {
  /** Of the stored app. The address of a new one has none. */
  readonly id = input<string>();

  private readonly dialogs = inject(Dialog);
  protected readonly open = inject(OpenApp);
  protected readonly opening = inject(AppOpening);
  protected readonly saving = inject(AppSaving);
  protected readonly builder = inject(FormBuilder);
  protected readonly drafts = inject(LocalDrafts);

  /**
   * The builder may still be set to maximized while another tab is shown, so both have to hold.
   */
  private readonly isMaximized = computed(
    () => this.builder.builderMaximized() && this.open.place() === 'form',
  );

  constructor() {
    holdEdits({
      unsaved: computed(() =>
        this.open.dirty() ? `“${this.open.draft()?.name || 'This app'}”` : undefined,
      ),
      // An address that still belongs to the open app is no leaving, so the edits can stay without
      // a question.
      keepsAt: (url) => this.isOpenAt(url),
      // "/apps/new" and "/apps/A2/edit" open another app in this editor and get the text about
      // that. Other addresses, such as "/apps", get no special text.
      questionAt: (url) => (/^\/apps\/(new|[^/]+\/edit)\b/.test(url) ? OTHER_OPENS : undefined),
    });
    effect(() => {
      // Read outside of `untracked`, so the id alone starts the effect again. Signals read while
      // opening would otherwise make the app open anew with each change to them.
      const id = this.id();
      untracked(() => void this.opening.followRouteChange(id));
    });
    useUndoKeys({ undo: () => this.open.undo(), redo: () => this.open.redo() });
    // Escape leads back to the list only when nothing is unsaved and the builder is not maximized.
    // In the second case the key belongs to `leaveFullScreen`.
    escapeLeadsTo(() => (this.open.dirty() || this.isMaximized() ? undefined : '/apps'));
    useScreenKeys({ 'mod+s': () => this.saveByKey() });
  }

  protected leaveFullScreen(event: Event): void {
    // An Escape that something else has handled, or that is meant for an open dialog, must not
    // shrink the builder as well.
    if (!this.isMaximized() || event.defaultPrevented || this.dialogs.openDialogs.length > 0)
      return;
    event.preventDefault();
    this.builder.toggleBuilderMaximized();
  }

  /** Also once a new app got its address: the user may have gone on during the save. */
  private isOpenAt(url: string): boolean {
    const id = this.open.selectedId();
    // The query is cut off and the id encoded as in an address: "/apps/A1/edit?x=1" matches the id
    // "A1", and an id "a b" is compared as "a%20b".
    const [path] = url.split('?');
    return path === (id === null ? '/apps/new' : `/apps/${encodeURIComponent(id)}/edit`);
  }

  /** A field may keep what is typed in it until it is left. */
  private saveByKey(): void {
    // The shortcut does not move the focus, so the field is told to hand over its text. This has
    // to come before the save, which would otherwise store the old value.
    document.activeElement?.dispatchEvent(new Event('change', { bubbles: true }));
    void this.saving.save();
  }
}
