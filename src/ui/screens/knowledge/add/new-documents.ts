import { Injectable, inject, signal } from '@angular/core';

import {
  type EmbeddingModelOption,
  type KnowledgeImportProgress,
  MOST_FILES_AT_ONCE,
  type SkippedFile,
} from '#shared/records/knowledge';

import { failureText } from '../../../services/failure-text';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { ToastService } from '../../../services/toast';
import { EmbeddingModels } from '../embedding-models';
import { isIndexed, isIndexedByWords } from '../list/knowledge-filters';
import { readTags } from '../tags';

/** So many of the other files that were skipped are named. */
const MOST_NAMES = 3;

const EMPTY = { title: '', tags: '', enhanceWithAi: true, passageLimit: 3 };

/** Files on their way into the knowledge base, and what the user says about them. */
@Injectable()
export class NewDocuments {
  private readonly store = inject(KnowledgeStore);
  private readonly models = inject(EmbeddingModels);
  private readonly toasts = inject(ToastService);
  private readonly chosenModel = signal<EmbeddingModelOption | null>(null);

  readonly isOpen = signal(false);
  readonly form = signal(EMPTY);
  /** Absolute paths. */
  readonly files = signal<readonly string[]>([]);
  readonly saving = signal(false);
  readonly progress = signal<KnowledgeImportProgress | undefined>(undefined);
  readonly error = signal('');

  model(): EmbeddingModelOption | null {
    return this.chosenModel() ?? this.models.options()[0]?.value ?? null;
  }

  chooseModel(model: EmbeddingModelOption | null): void {
    this.chosenModel.set(model);
  }

  set(changes: Partial<typeof EMPTY>): void {
    this.form.update((form) => ({ ...form, ...changes }));
  }

  open(): void {
    this.isOpen.set(true);
  }

  /** What is being saved can't be left. */
  close(): void {
    if (this.saving()) return;
    this.reset();
    this.isOpen.set(false);
  }

  async browse(): Promise<void> {
    if (this.saving()) return;
    try {
      this.attach(await this.store.selectFiles());
    } catch (error) {
      this.error.set(failureText(error, 'The files could not be chosen. Try again.'));
    }
  }

  /** Takes what the user dropped on the page, and the files in its folders. */
  async drop(files: readonly File[]): Promise<void> {
    this.open();
    if (this.saving()) return;
    const paths = await Promise.all(
      files.map(async (file) => (await globalThis.orvane?.pathOf(file)) ?? ''),
    );
    const found = paths.filter(Boolean);
    if (found.length > 0) {
      try {
        const { filePaths, skipped } = await this.store.filesAt(found);
        this.attach(filePaths);
        // The last one tells whether there were too many.
        this.error.set(nameSkipped(skipped.toReversed()) ?? '');
      } catch (error) {
        this.error.set(failureText(error, 'The files could not be read. Try again.'));
      }
    }
    if (found.length < files.length) {
      this.error.set('Only files that are stored on this computer can be added. Save it first.');
    }
  }

  remove(path: string): void {
    if (!this.saving()) this.files.update((files) => files.filter((file) => file !== path));
  }

  /** Nothing was entered that could be lost. */
  isEmpty(): boolean {
    return this.files().length === 0 && this.form() === EMPTY;
  }

  canSave(): boolean {
    return !this.saving() && this.model() !== null && this.files().length > 0;
  }

  /** Resolves to the id of the first new document, or to nothing when there is none. */
  async save(): Promise<string | undefined> {
    if (this.saving()) return undefined;
    const model = this.model();
    if (!model) {
      this.error.set('An available embedding model is required before knowledge can be added.');
      return undefined;
    }
    if (this.files().length === 0) {
      this.error.set('Attach at least one document to add it to your knowledge base.');
      return undefined;
    }
    this.error.set('');
    this.saving.set(true);
    this.progress.set({ operationId: '', stage: 'preparing', percent: 0, message: 'Preparing…' });
    try {
      const createdId = await this.ingest(model);
      this.reset();
      this.isOpen.set(false);
      return createdId;
    } catch (error) {
      this.error.set(failureText(error, 'Failed to save knowledge item.'));
      return undefined;
    } finally {
      this.saving.set(false);
      this.progress.set(undefined);
    }
  }

  private async ingest(model: EmbeddingModelOption): Promise<string | undefined> {
    const { createdIds, documents, skipped } = await this.ingestAll(model);
    const reason = this.files().length > 1 ? nameSkipped(skipped) : skipped[0]?.reason;
    if (createdIds.length === 0) {
      throw new Error(reason ?? 'Nothing could be imported from the selected file(s).');
    }
    // One that was stored but could not be indexed counts as created, too.
    const ready = documents.filter((found) => createdIds.includes(found.id) && isIndexed(found));
    const byWords = ready.filter(isIndexedByWords).length;
    if (ready.length > 0) {
      this.toasts.success(
        'Knowledge added',
        byWords > 0
          ? `${byWords} of ${ready.length} document(s) indexed by words. The search by meaning follows when the embedding model answers.`
          : `${ready.length} document(s) ready for retrieval.`,
      );
    }
    if (ready.length < createdIds.length) {
      this.toasts.error('Saved, but not ready for retrieval', reason);
    } else if (skipped.length > 0) this.toasts.warning('Some files were skipped', reason);
    return createdIds[0];
  }

  /** Sends the files in groups, one after the other. */
  private async ingestAll({ providerId, model }: EmbeddingModelOption) {
    const { title, tags, enhanceWithAi, passageLimit } = this.form();
    const files = this.files();
    const createdIds: string[] = [];
    const skipped: SkippedFile[] = [];
    for (let start = 0; start < files.length; start += MOST_FILES_AT_ONCE) {
      try {
        const group = await this.store.ingestFiles(
          {
            filePaths: files.slice(start, start + MOST_FILES_AT_ONCE),
            start,
            total: files.length,
            tags: readTags(tags),
            title: title.trim() || undefined,
            enhanceWithAi,
            verbatimPassageLimit: passageLimit,
            embeddingSelection: { providerId, model },
          },
          (progress) => this.progress.set(progress),
        );
        createdIds.push(...group.createdIds);
        skipped.push(...group.skipped);
      } catch (error) {
        // Those before are in. The next attempt goes on with the others.
        this.files.set(files.slice(start));
        throw error;
      }
    }
    return { createdIds, skipped, documents: this.store.documents() };
  }

  private attach(paths: readonly string[]): void {
    if (paths.length === 0) return;
    this.files.update((files) => [...new Set([...files, ...paths])]);
    this.error.set('');
  }

  /** The model stays: whoever adds more documents most likely wants the same. */
  private reset(): void {
    this.form.set(EMPTY);
    this.files.set([]);
    this.error.set('');
  }
}

/** Why the first of them was skipped, and which others were. */
function nameSkipped([first, ...others]: readonly SkippedFile[]): string | undefined {
  if (!first) return undefined;
  const names = others.slice(0, MOST_NAMES).map(({ path }) => path);
  if (others.length > MOST_NAMES) names.push(`${others.length - MOST_NAMES} more`);
  const also = names.length > 0 ? ` Skipped, too: ${names.join(', ')}.` : '';
  return `${first.path}: ${first.reason}${also}`;
}
