/*
 * Keeps the app's name, version and build in a read-only signal, filled by one request over IPC.
 */
import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { AppInfo } from '#shared/channels/app';

import { IpcClient } from './ipc-client';

const unknownApp: AppInfo = {
  name: 'Orvane',
  version: '1.0.0',
  build: 'unknown',
  commitSha: null,
  buildDate: null,
  isProductionBuild: true,
};

/** Which Orvane this window belongs to. */
@Service()
export class AppInfoStore {
  private readonly ipc = inject(IpcClient);
  private readonly known = signal<AppInfo>({ ...unknownApp, build: 'loading' });

  readonly info = this.known.asReadonly();

  /** Never fails. */
  async load(): Promise<void> {
    // A failed request turns the build from "loading" into "unknown", so the two states can be
    // told apart.
    this.known.set(await this.ipc.invoke(IPC.app.info).catch(() => unknownApp));
  }
}
