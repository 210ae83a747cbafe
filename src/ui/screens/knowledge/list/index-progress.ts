import { DestroyRef, Injectable, inject, linkedSignal } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { KnowledgeDocument, KnowledgeIndexProgress } from '#shared/records/knowledge';

import { IpcClient } from '../../../services/ipc-client';
import { KnowledgeStore } from '../../../services/knowledge-store';

/** A thousand small documents can be done within seconds: the list is read once in this while. */
const RELOAD_MS = 300;
/** A long list takes long to read and to show, and may take this part of the time for it. */
const RELOAD_SHARE = 1 / 20;

type ByDocument = ReadonlyMap<string, KnowledgeIndexProgress>;

/** What is being indexed right now, whoever asked for it. The list follows when something is done. */
@Injectable()
export class IndexProgress {
  private readonly store = inject(KnowledgeStore);
  private reload: ReturnType<typeof setTimeout> | undefined;
  private reloadAfter = RELOAD_MS;

  /** A list that was just read knows better what is over. */
  private readonly progress = linkedSignal<readonly KnowledgeDocument[], ByDocument>({
    source: this.store.documents,
    computation: (documents, previous) => {
      const known = previous?.value ?? new Map<string, KnowledgeIndexProgress>();
      if (known.size === 0) return known;
      const busy = new Set(documents.filter(isBusy).map(({ id }) => id));
      return new Map([...known].filter(([id]) => busy.has(id)));
    },
  });

  constructor() {
    const stop = inject(IpcClient).on(IPC_EVENTS.knowledgeIndexProgress, (progress) => {
      if (!progress) return;
      this.progress.update((all) => new Map(all).set(progress.documentId, progress));
      if (isOver(progress)) this.reloadSoon();
    });
    inject(DestroyRef).onDestroy(() => {
      stop();
      clearTimeout(this.reload);
    });
  }

  /** What happens to a document, in words, or nothing. */
  messageFor({ id }: KnowledgeDocument): string {
    const progress = this.progress().get(id);
    return progress && !isOver(progress) ? progress.message : '';
  }

  /** The same for a narrow column. */
  lineFor(document: KnowledgeDocument): string {
    const message = this.messageFor(document);
    const progress = this.progress().get(document.id);
    if (!message || progress?.status !== 'indexing' || progress.totalChunks === 0) return message;
    return `Indexing ${Math.floor((progress.chunks / progress.totalChunks) * 100)}%`;
  }

  isIndexing(document: KnowledgeDocument): boolean {
    return isBusy(document) || this.messageFor(document) !== '';
  }

  private reloadSoon(): void {
    this.reload ??= setTimeout(() => {
      this.reload = undefined;
      const start = performance.now();
      const measure = () => {
        this.reloadAfter = Math.max(RELOAD_MS, (performance.now() - start) / RELOAD_SHARE);
      };
      // What is shown stays. The next document that is done brings it up again.
      this.store.load().then(measure, () => undefined);
    }, this.reloadAfter);
  }
}

const isBusy = ({ index }: KnowledgeDocument) =>
  index.status === 'queued' || index.status === 'indexing';

const isOver = ({ status }: KnowledgeIndexProgress) => status === 'indexed' || status === 'failed';
