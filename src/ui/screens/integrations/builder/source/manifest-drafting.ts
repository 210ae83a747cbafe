/*
 * Asks for a draft manifest from an OpenAPI file, address or pasted text, or from a GraphQL
 * address, and puts it in the editor. Each import method names its source and supplies the
 * request, and draftFrom runs it with shared handling of progress, errors and cleaning up. An
 * empty source name means there is nothing to import, and no request is made.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';
import { ManifestEditing } from '../manifest-editing';

const MAX_BYTES = 5 * 1024 * 1024;

/** Drafts a manifest from what an API says about itself. */
@Injectable()
export class ManifestDrafting {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly manifest = inject(ManifestEditing);
  private readonly owner = inject(DestroyRef);

  /** The panel for addresses and pasted documents is shown. */
  readonly sourceOpen = signal(false);
  readonly sourceUrl = signal('');
  readonly graphQlUrl = signal('');
  readonly graphQlToken = signal('');
  readonly sourceText = signal('');
  readonly importingSpec = signal(false);
  readonly sourceError = signal('');

  toggleSource(): void {
    this.sourceOpen.update((isOpen) => !isOpen);
    this.sourceError.set('');
  }

  importFromOpenApi(file: File | undefined): Promise<void> {
    return this.draftFrom(file?.name ?? '', async () => {
      // Checked before the file is read into memory, and inside the callback, so the error is
      // reported like that of a failed request. Exactly 5 MB still passes.
      if (file && file.size > MAX_BYTES) throw new Error('This file is larger than 5 MB.');
      return this.ipc.invoke(IPC.integrations.draftConnectorFromOpenApi, {
        specText: (await file?.text()) ?? '',
      });
    });
  }

  importFromUrl(): Promise<void> {
    const sourceUri = this.sourceUrl().trim();
    return this.draftFrom(sourceUri, () =>
      this.ipc.invoke(IPC.integrations.draftConnectorFromOpenApi, { sourceUri }),
    );
  }

  importFromText(): Promise<void> {
    const specText = this.sourceText().trim();
    // Blank text makes the source '' as well, which stops draftFrom. Otherwise the label stands in
    // for the document in the success message.
    return this.draftFrom(specText && 'the pasted document', () =>
      this.ipc.invoke(IPC.integrations.draftConnectorFromOpenApi, { specText }),
    );
  }

  importFromGraphQl(): Promise<void> {
    const url = this.graphQlUrl().trim();
    const token = this.graphQlToken().trim();
    // Whoever writes a scheme before it means that one.
    const headers = { Authorization: token.includes(' ') ? token : `Bearer ${token}` };
    return this.draftFrom(url, () =>
      this.ipc.invoke(IPC.integrations.draftConnectorFromGraphQl, {
        url,
        ...(token && { headers }),
      }),
    );
  }

  private async draftFrom(
    source: string,
    ask: () => Promise<{ readonly manifestText: string }>,
  ): Promise<void> {
    if (!source) return;
    const tell = (error: unknown) => {
      const reason = failureText(error, 'That document could not be read.');
      // The request may outlast the builder, and then nobody is left to tell. Otherwise the error
      // appears in the panel if it is open, and as a toast if not.
      if (this.owner.destroyed) return;
      if (this.sourceOpen()) this.sourceError.set(reason);
      else this.toasts.error('Could Not Read That File', reason);
    };
    await this.toasts.once(this.importingSpec, tell, async () => {
      this.sourceError.set('');
      const { manifestText } = await ask();
      // Destruction is tested before replace, so a late answer does not touch the manifest. If
      // replace does not go ahead, the panel and what was typed in it stay for another try.
      if (this.owner.destroyed || !(await this.manifest.replace(manifestText))) return;
      this.sourceOpen.set(false);
      this.sourceText.set('');
      // Text and token are cleared only once the draft is in place, while the addresses are kept.
      this.graphQlToken.set('');
      this.toasts.success(
        'Connector drafted',
        `Built from ${source}. Review the actions below, then run certification.`,
      );
    });
  }
}
