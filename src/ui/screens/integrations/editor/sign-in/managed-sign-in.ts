import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { ApiConnectors } from '../../list/api-connectors';
import { ConnectorEditor } from '../connector-editor';
import { EMPTY_OAUTH_FORM, oauthFormOf } from '../oauth-form';
import { oauthProviderOf } from './oauth-providers';

/** The sign-in of the open connector that goes through the browser. */
@Injectable()
export class ManagedSignIn {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly editor = inject(ConnectorEditor);
  private readonly connectors = inject(ApiConnectors);
  private readonly storedId = computed(() => {
    const stored = this.editor.stored();
    return stored?.authType === 'oauth2' ? stored.id : undefined;
  });
  private readonly begun = signal('');

  readonly status = computed(() => this.connectors.signIns().get(this.storedId() ?? ''));
  readonly busy = signal(false);
  readonly discovering = signal(false);
  /** Where the user signs in, for as long as that is awaited. */
  readonly address = computed(() => (this.status()?.state === 'connecting' ? this.begun() : ''));
  readonly provider = computed(() => oauthProviderOf(this.editor.draft()?.baseUrl ?? ''));

  constructor() {
    effect(() => {
      const id = this.storedId();
      untracked(() => this.begin(id));
    });
  }

  /** Fills in what is known of the API's provider, where the user has typed nothing yet. */
  fillInKnown(): void {
    const form = this.provider()?.form;
    const isEmpty = Object.values(this.editor.oauthForm()).every((text) => !text);
    if (form && isEmpty) this.editor.showOAuth({ ...EMPTY_OAUTH_FORM, ...form });
  }

  /** Asks the API itself where its users sign in. */
  async discover(): Promise<void> {
    const baseUrl = this.editor.draft()?.baseUrl.trim();
    if (!baseUrl || this.discovering()) return;
    await this.toasts.once(this.discovering, 'Addresses not found', async () => {
      const { visit } = this.editor;
      const found = await this.ipc.invoke(IPC.integrations.discoverOAuth, { baseUrl });
      if (visit !== this.editor.visit) return;
      if (!found) {
        this.toasts.info(
          'No addresses found',
          'This API does not publish them. Its documentation for developers names them.',
        );
        return;
      }
      const { authorizationUrl, tokenUrl, revocationUrl, scopesSupported } = found;
      const scopes = this.editor.oauthForm().scopes || scopesSupported.join('\n');
      this.editor.typeOAuth({
        authorizationUrl,
        tokenUrl,
        revocationUrl: revocationUrl ?? '',
        scopes,
      });
    });
  }

  /** Saves the connector first, as the sign-in belongs to what is stored. */
  async connect(): Promise<void> {
    await this.toasts.once(this.busy, 'OAuth Connection Not Started', async () => {
      const { visit } = this.editor;
      const saved = await this.editor.save();
      if (!saved || visit !== this.editor.visit) return;
      const { authorizationUrl, browserOpened } = await this.ipc.invoke(
        IPC.integrations.oauthBegin,
        { id: saved.id },
      );
      if (visit !== this.editor.visit) return;
      this.begun.set(authorizationUrl);
      await this.connectors.readSignIn(saved.id);
      if (!browserOpened) {
        this.toasts.warning('No Browser Opened', 'Copy the address beside “Connect”.');
        return;
      }
      this.toasts.success(
        'Browser Opened',
        'Complete authorization in your browser. Orvane will detect the secure callback automatically.',
      );
    });
  }

  async revoke(): Promise<void> {
    const id = this.editor.stored()?.id;
    if (!id || this.busy()) return;
    const agreed = await this.confirmations.confirm({
      title: 'Revoke OAuth access?',
      message:
        'Orvane will revoke the provider token when a revocation endpoint is configured, then remove the encrypted local tokens. Workflows using this integration will pause until it is reconnected.',
      confirmText: 'Revoke access',
      danger: true,
    });
    if (!agreed || this.busy()) return;
    await this.toasts.once(this.busy, 'OAuth Access Not Revoked', async () => {
      this.connectors.noteSignIn(await this.ipc.invoke(IPC.integrations.oauthRevoke, { id }));
      this.toasts.success(
        'OAuth Access Revoked',
        'Encrypted access and refresh tokens were removed.',
      );
    });
  }

  private begin(id: string | undefined): void {
    this.begun.set('');
    if (id) void this.readStored(id);
  }

  /** With the form, which shows what is stored unless the user has begun to change it. */
  private async readStored(id: string): Promise<void> {
    await this.toasts.orTell('OAuth Status Unavailable', async () => {
      const { config } = await this.connectors.readSignIn(id);
      const { oauthForm, knownOAuthForm } = this.editor;
      const isOpen = this.storedId() === id;
      if (isOpen && config && oauthForm() === knownOAuthForm()) {
        this.editor.showOAuth(oauthFormOf(config));
      }
      if (!isOpen || this.editor.signsInAtOnce !== id) return;
      this.editor.signsInAtOnce = '';
      // Without a setup, the user has to enter one first.
      if (config) void this.connect();
    });
  }
}
