import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { oauthConnectedFromStatus } from '#shared/connectors/connector-status';
import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import type { ApiIntegration } from '#shared/records/integration';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { type Change, RecordEditing } from '../../../services/editing/record-editing';
import { mayReplace } from '../../../services/editing/store-edits';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { UnsavedEdits } from '../../../services/unsaved-edits';
import { ApiConnectors } from '../list/api-connectors';
import {
  type ConnectorDraft,
  type ConnectorInput,
  NO_CREDENTIAL,
  type TypedCredential,
  blankDraft,
  draftOf,
  requestOf,
} from './connector-draft';
import { EMPTY_OAUTH_FORM, type OAuthForm, isOAuthFormReady, oauthConfigOf } from './oauth-form';

const TABS = ['basic', 'auth', 'endpoints'] as const;
export type EditorTab = (typeof TABS)[number];

/** The tab that an address names, or the first one. */
export const editorTabOf = (name: string | undefined): EditorTab =>
  TABS.find((tab) => tab === name) ?? 'basic';

/** The API connector that is open in the editor: its draft, its sign-in, and how both are saved. */
@Injectable()
export class ConnectorEditor {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly connectors = inject(ApiConnectors);
  private readonly unsavedEdits = inject(UnsavedEdits);
  private readonly confirmations = inject(ConfirmService);

  private readonly editing = new RecordEditing<ConnectorDraft>();
  readonly draft = this.editing.value;
  /** The connector as it is stored. Undefined until a new one is saved. */
  readonly stored = signal<ApiIntegration | undefined>(undefined);
  readonly tab = signal<EditorTab>('basic');
  readonly saving = signal(false);
  /** The id of a connector that was just installed: its sign-in starts once it is open. */
  signsInAtOnce = '';

  readonly credential = signal(NO_CREDENTIAL);
  /** The stored credential was given for another address, and goes to no other. */
  readonly leavesCredential = computed(() => {
    const stored = this.stored();
    const draft = this.draft();
    if (!stored?.hasCredential || stored.authType !== draft?.authType) return false;
    return movesElsewhere(stored.baseUrl, draft.baseUrl);
  });
  readonly hasStoredCredential = computed(
    () => this.stored()?.hasCredential === true && !this.leavesCredential(),
  );
  readonly oauthForm = signal(EMPTY_OAUTH_FORM);
  /** The form as it is stored, or as it was filled in for the user. */
  readonly knownOAuthForm = signal(EMPTY_OAUTH_FORM);

  readonly isDirty = computed(
    () =>
      this.editing.dirty() ||
      this.credential() !== NO_CREDENTIAL ||
      this.oauthForm() !== this.knownOAuthForm(),
  );
  /** For the question before edits are lost. */
  readonly unsaved = computed(() => {
    const draft = this.draft();
    return draft && this.isDirty() ? `“${draft.name || 'The new connector'}”` : undefined;
  });

  /** Another number for each connector that is opened: an answer that comes later belongs elsewhere. */
  get visit(): number {
    return this.editing.visit;
  }

  create(): void {
    this.begin(blankDraft(this.connectors.defaultCategory()), undefined, 'basic');
  }

  open(integration: ApiIntegration, tab: EditorTab = 'basic'): void {
    this.begin(draftOf(integration), integration, tab);
  }

  /** In place of another one, once the user agrees to lose what is not saved of that. */
  async openInstead(integration: ApiIntegration, tab: EditorTab): Promise<void> {
    if (await this.unsavedEdits.mayGoTo('')) this.open(integration, tab);
  }

  /** Back to the list, once the user agrees to lose what is not saved. */
  async leave(): Promise<void> {
    if (await this.unsavedEdits.mayGoTo('')) this.close();
  }

  close(): void {
    this.editing.close();
    this.forgetTyped();
  }

  edit(change: Change<ConnectorDraft>): void {
    this.editing.edit(change);
  }

  undo(): void {
    this.editing.undo();
  }

  redo(): void {
    this.editing.redo();
  }

  /** A new credential takes the place of the stored one, so that is not removed any more. */
  type(typed: Partial<Omit<TypedCredential, 'removeStored'>>): void {
    const now = { ...this.credential(), ...typed, removeStored: false };
    this.credential.set(now.value || now.username || now.password ? now : NO_CREDENTIAL);
  }

  removeStoredCredential(removeStored: boolean): void {
    this.credential.set(removeStored ? { ...NO_CREDENTIAL, removeStored } : NO_CREDENTIAL);
  }

  typeOAuth(typed: Partial<OAuthForm>): void {
    this.oauthForm.update((form) => ({ ...form, ...typed }));
  }

  /** Fills the form in with what is stored or known, which is no edit. */
  showOAuth(form: OAuthForm): void {
    this.oauthForm.set(form);
    this.knownOAuthForm.set(form);
  }

  /** Fails with a sentence when something of the login is missing. */
  request(): ConnectorInput {
    const draft = this.draft();
    if (!draft) throw new Error('No connector is open.');
    return requestOf(draft, this.stored()?.id, this.credential(), this.hasStoredCredential());
  }

  /** Answers the saved connector, or nothing when it was not saved whole. The user is told why. */
  async save(): Promise<ApiIntegration | undefined> {
    const draft = this.draft();
    if (!draft?.name.trim() || this.saving()) return undefined;
    const managed = draft.authType === 'oauth2';
    if (managed && !isOAuthFormReady(this.oauthForm())) {
      this.tab.set('auth');
      this.toasts.error(
        'OAuth Setup Incomplete',
        'Authorization URL, token URL, client ID, and at least one scope are required for managed OAuth.',
      );
      return undefined;
    }
    this.saving.set(true);
    const { visit } = this;
    let saved: ApiIntegration | undefined;
    let lostSignIn = false;
    try {
      const moment = this.editing.moment();
      const typed = this.credential();
      const form = this.oauthForm();
      const request = this.request();
      const lacksCredential = this.leavesCredential() && !request.authValue;
      const wasSignedIn = this.isSignedIn();
      if (!(await this.mayReplaceStored())) return undefined;
      saved = await this.ipc.invoke(IPC.integrations.upsert, request);
      if (visit === this.visit) this.noteSaved(saved, moment, typed);
      if (managed) {
        const config = oauthConfigOf(form);
        const status = await this.ipc.invoke(IPC.integrations.oauthConfigure, {
          integrationId: saved.id,
          config,
        });
        if (visit === this.visit) this.noteOAuthSaved(form);
        lostSignIn = wasSignedIn && oauthConnectedFromStatus(status) === false;
      }
      if (!saved.baseUrl.trim()) {
        this.toasts.warning(
          'Integration Saved',
          `Workflow steps can call "${saved.name}" once it has a base URL.`,
        );
      } else if (lacksCredential) {
        this.toasts.warning(
          'Integration Saved',
          `Enter the credential of "${saved.name}" again: the saved one was for its former address.`,
        );
      } else if (lostSignIn) {
        this.toasts.warning(
          'Integration Saved',
          `Connect "${saved.name}" again: its sign-in was for the former addresses.`,
        );
      } else {
        const text = `"${saved.name}" is ready for HTTP Request steps.`;
        this.toasts.success('Integration Saved', text);
      }
      return saved;
    } catch (error) {
      const title = saved ? 'OAuth Configuration Not Saved' : 'Integration Not Saved';
      this.toasts.error(title, failureText(error, 'Try again.'));
      return undefined;
    } finally {
      this.saving.set(false);
      // The list tells by itself what it could not read.
      if (saved) void this.connectors.load().catch(() => undefined);
    }
  }

  private isSignedIn(): boolean {
    const status = this.connectors.signIns().get(this.stored()?.id ?? '');
    return oauthConnectedFromStatus(status ?? null) === true;
  }

  /** Another window may have stored something else since the connector was opened here. */
  private async mayReplaceStored(): Promise<boolean> {
    const known = this.stored();
    const now = known && (await this.ipc.invoke(IPC.integrations.get, { id: known.id }));
    if (!now) return true;
    // A category that got another name changes no time; a new sign-in changes nothing else.
    const content = (one: ApiIntegration) => JSON.stringify([one.updatedAt, draftOf(one)]);
    if (content(now) === content(known)) return true;
    return mayReplace(this.confirmations, now.name);
  }

  private begin(draft: ConnectorDraft, stored: ApiIntegration | undefined, tab: EditorTab): void {
    this.editing.open(draft);
    this.stored.set(stored);
    this.tab.set(tab);
    this.forgetTyped();
  }

  private forgetTyped(): void {
    this.credential.set(NO_CREDENTIAL);
    this.showOAuth(EMPTY_OAUTH_FORM);
  }

  private noteSaved(saved: ApiIntegration, moment: number, typed: TypedCredential): void {
    this.stored.set(saved);
    this.editing.noteStored(draftOf(saved), moment);
    // What was typed since is still to be saved.
    if (this.credential() === typed) this.credential.set(NO_CREDENTIAL);
  }

  private noteOAuthSaved(form: OAuthForm): void {
    const known = { ...form, clientSecret: '' };
    this.knownOAuthForm.set(known);
    if (this.oauthForm() === form) this.oauthForm.set(known);
  }
}
