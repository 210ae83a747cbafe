import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { IpcClient } from '../../../services/ipc-client';

const isData = (address: string): boolean => address.startsWith('data:');

/** Pictures of catalogs. Pages show none from the web: the application fetches each once. */
@Service()
export class Thumbnails {
  private readonly ipc = inject(IpcClient);
  /** By their addresses; empty while one is on its way, or when it can't be had. */
  private readonly pictures = signal<ReadonlyMap<string, string>>(new Map());

  pictureAt(address: string | undefined): string {
    if (!address) return '';
    return isData(address) ? address : (this.pictures().get(address) ?? '');
  }

  async resolveThumbnails(addresses: readonly string[], catalogOf?: string): Promise<void> {
    const wanted = new Set(addresses.filter((each) => !isData(each) && !this.pictures().has(each)));
    await Promise.all([...wanted].map((url) => this.fetch(url, catalogOf)));
  }

  private async fetch(url: string, catalogOf?: string): Promise<void> {
    this.keep(url, '');
    const { dataUrl } = await this.ipc
      .invoke(IPC.apps.catalogImage, { url, catalogOf })
      .catch(() => ({ dataUrl: '' }));
    this.keep(url, dataUrl);
  }

  private keep(url: string, picture: string): void {
    this.pictures.update((pictures) => new Map(pictures).set(url, picture));
  }
}
