import { Component, computed, inject } from '@angular/core';

import { oauthConnectedFromStatus } from '#shared/connectors/connector-status';
import type { OAuthConnectionStatus } from '#shared/records/integration';

import { IconComponent } from '../../../../kit/icon/icon';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { MomentPipe } from '../../../../kit/time/moment';
import { ConnectorEditor } from '../connector-editor';
import type { OAuthForm } from '../oauth-form';
import { ManagedSignIn } from './managed-sign-in';

const STATES: Readonly<Record<OAuthConnectionStatus['state'], string>> = {
  'not-configured': 'Not set up',
  connecting: 'Waiting for the browser',
  error: 'Sign-in failed',
  disconnected: 'Not connected',
  connected: 'Connected',
  expiring: 'Connected',
  expired: 'Needs sign-in',
};

/** The sign-in through the browser: how it is set up, and how it stands. */
@Component({
  selector: 'qx-managed-sign-in',
  imports: [CopyButtonComponent, IconComponent, MomentPipe],
  templateUrl: './managed-sign-in-view.html',
  styleUrls: ['../editor-tab.css', './managed-sign-in-view.css'],
})
export class ManagedSignInComponent {
  protected readonly editor = inject(ConnectorEditor);
  protected readonly signIn = inject(ManagedSignIn);

  protected readonly addresses: readonly {
    readonly key: keyof OAuthForm;
    readonly label: string;
    readonly optional?: true;
  }[] = [
    { key: 'authorizationUrl', label: 'Authorization URL' },
    { key: 'tokenUrl', label: 'Token URL' },
    { key: 'revocationUrl', label: 'Revocation URL', optional: true },
  ];

  protected readonly isConnected = computed(
    () => oauthConnectedFromStatus(this.signIn.status() ?? null) === true,
  );
  protected readonly state = computed(() => {
    const state = this.signIn.status()?.state ?? 'not-configured';
    if (state === 'connecting') return { label: STATES[state], tone: 'qx-tone-info' };
    // An attempt that failed takes nothing from a sign-in that still holds.
    if (this.isConnected()) return { label: STATES.connected, tone: 'qx-tone-success' };
    return { label: STATES[state], tone: state === 'not-configured' ? '' : 'qx-tone-warning' };
  });
  protected readonly hasSecret = computed(
    () => this.signIn.status()?.config?.hasClientSecret === true,
  );
  protected readonly connectLabel = computed(() => {
    if (this.signIn.busy()) return 'Starting…';
    return this.isConnected() ? 'Reconnect' : 'Save & Connect';
  });

  constructor() {
    this.signIn.fillInKnown();
  }

  protected set(key: keyof OAuthForm, text: string): void {
    this.editor.typeOAuth({ [key]: text });
  }
}
