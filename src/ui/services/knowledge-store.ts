import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS, type CommandChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type {
  EmbeddingSelection,
  KnowledgeDocument,
  KnowledgeImportProgress,
} from '#shared/records/knowledge';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';

type Library = readonly KnowledgeDocument[];
type Answer<Channel extends CommandChannel> = Promise<AnswerOf<Channel>>;
type OnProgress = (progress: KnowledgeImportProgress) => void;

/** The documents that questions are answered from, and every command on them. */
@Service()
export class KnowledgeStore {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly library = signal<Library>([]);
  private readonly isLoading = signal(false);
  private loaded = false;

  /** Last changed first. */
  readonly documents = this.library.asReadonly();
  /** Until the list is there for the first time, so that later loads do not flicker. */
  readonly loading = this.isLoading.asReadonly();

  async load(): Promise<void> {
    const isLatest = this.request.begin();
    this.isLoading.set(!this.loaded);
    try {
      const documents = await this.ipc.invoke(IPC.knowledge.list);
      if (isLatest()) this.show(documents);
    } finally {
      if (isLatest()) this.isLoading.set(false);
    }
  }

  get(id: string): Answer<'knowledge:get'> {
    return this.ipc.invoke(IPC.knowledge.get, { id });
  }

  async add(
    input: Omit<InputOf<'knowledge:add'>, 'operationId'> & { readonly operationId?: string },
    onProgress?: OnProgress,
  ): Promise<void> {
    const { operationId = crypto.randomUUID() } = input;
    const isLatest = this.beginMutation();
    const added = await this.following(operationId, onProgress, () =>
      this.ipc.invoke(IPC.knowledge.add, { ...input, operationId }),
    );
    // The answer has the new document alone, as there may be thousands of others.
    if (this.loaded && isLatest()) this.library.update((documents) => [added, ...documents]);
    else await this.reload();
  }

  /** `createdIds` of the answer names the new documents, which stand among all others. */
  async ingestFiles(
    input: Omit<InputOf<'knowledge:ingestFiles'>, 'operationId'>,
    onProgress?: OnProgress,
  ): Answer<'knowledge:ingestFiles'> {
    const operationId = crypto.randomUUID();
    const ingest = this.following(operationId, onProgress, () =>
      this.ipc.invoke(IPC.knowledge.ingestFiles, { ...input, operationId }),
    );
    await this.change(async () => (await ingest).documents);
    return ingest;
  }

  async update(id: string, changes: Omit<InputOf<'knowledge:update'>, 'id'>): Promise<void> {
    await this.change(() => this.ipc.invoke(IPC.knowledge.update, { ...changes, id }));
  }

  async replaceFile(id: string, filePath: string): Promise<void> {
    await this.change(() => this.ipc.invoke(IPC.knowledge.replaceFile, { id, filePath }));
  }

  async remove(id: string): Promise<void> {
    await this.change(() => this.ipc.invoke(IPC.knowledge.remove, { id }));
  }

  /** Deletes what can be deleted, and then tells how many could not. */
  async removeMany(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    this.beginMutation();
    const removals = await Promise.allSettled(
      ids.map((id) => this.ipc.invoke(IPC.knowledge.remove, { id })),
    );
    await this.reload();
    const failed = removals.filter(({ status }) => status === 'rejected').length;
    if (failed > 0) {
      throw new Error(`${failed} of ${ids.length} knowledge items could not be deleted.`);
    }
  }

  /** The passages that fit a question best. */
  search(query: string, k = 5): Answer<'knowledge:search'> {
    return this.ipc.invoke(IPC.knowledge.search, { query, k });
  }

  /** The paths that the user chose; none when the dialog was cancelled. */
  async selectFiles(): Promise<readonly string[]> {
    return (await this.ipc.invoke(IPC.knowledge.selectFiles)).filePaths;
  }

  /** The files in the folders among these places, and the files themselves. */
  filesAt(paths: readonly string[]): Answer<'knowledge:filesAt'> {
    return this.ipc.invoke(IPC.knowledge.filesAt, { paths: [...paths] });
  }

  async indexDocument(
    id: string,
    embeddingSelection?: EmbeddingSelection,
  ): Answer<'knowledge:indexDocument'> {
    const outcome = await this.ipc.invoke(IPC.knowledge.indexDocument, { id, embeddingSelection });
    await this.reload();
    return outcome;
  }

  async indexPending(): Answer<'knowledge:indexPending'> {
    const summary = await this.ipc.invoke(IPC.knowledge.indexPending);
    await this.reload();
    return summary;
  }

  embeddingModels(): Answer<'knowledge:embeddingModels'> {
    return this.ipc.invoke(IPC.knowledge.embeddingModels);
  }

  vectorAvailability(): Answer<'knowledge:vectorAvailability'> {
    return this.ipc.invoke(IPC.knowledge.vectorAvailability);
  }

  private show(documents: Library): void {
    this.loaded = true;
    this.library.set(documents);
  }

  /** What a load under way brings is older than the change that begins. */
  private beginMutation(): () => boolean {
    this.isLoading.set(false);
    return this.request.begin();
  }

  private async change(make: () => Promise<Library>): Promise<void> {
    const isLatest = this.beginMutation();
    const documents = await make();
    if (isLatest()) this.show(documents);
    // What began meanwhile may have been answered without this change.
    else await this.reload();
  }

  /** The change is made, whatever becomes of the list: nobody may take it for one to make again. */
  private async reload(): Promise<void> {
    await this.load().catch(() => undefined);
  }

  private async following<Result>(
    operationId: string,
    onProgress: OnProgress | undefined,
    work: () => Promise<Result>,
  ): Promise<Result> {
    const stop = this.ipc.on(IPC_EVENTS.knowledgeImportProgress, (progress) => {
      if (progress?.operationId === operationId) onProgress?.(progress);
    });
    try {
      return await work();
    } finally {
      stop();
    }
  }
}
