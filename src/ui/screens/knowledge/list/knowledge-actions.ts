/*
 * Carries out what the user asks for in the list of documents: viewing and editing, testing
 * retrieval, indexing and deleting, for one document or for many. The usual path is a question or
 * a dialog first, then a call to the store, then a toast with the outcome; a dismissed dialog ends
 * the path before anything is changed. The signals for bulk work guard against a second start and
 * also feed the menu. The dialogs are imported when they are needed, so their code isn't part of
 * the first load of the page.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { EmbeddingSelection, KnowledgeDocument } from '#shared/records/knowledge';
import { counted } from '#shared/text/counted';

import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { openDialog } from '../../../kit/dialog/open-dialog';
import { failureText } from '../../../services/failure-text';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { ToastService } from '../../../services/toast';
import type { KnowledgeEditResult } from '../details/knowledge-detail-dialog';
import { EmbeddingModels } from '../embedding-models';
import type { IndexDialogData } from '../index/index-dialog';
import { IndexProgress } from './index-progress';
import { isIndexed } from './knowledge-filters';
import { KnowledgeListView } from './knowledge-list-view';

/** "1 knowledge item", "3 knowledge items" */
const knowledgeItems = (count: number) => counted(count, 'knowledge item');

/** What the user can do with the documents of the list. */
@Injectable()
export class KnowledgeActions implements RecordActions<KnowledgeDocument> {
  private readonly store = inject(KnowledgeStore);
  private readonly list = inject(KnowledgeListView);
  private readonly models = inject(EmbeddingModels);
  private readonly progress = inject(IndexProgress);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);
  /** The documents that this page has asked to index. */
  private readonly indexing = new Set<string>();

  readonly deleting = signal(false);
  readonly bulkIndexing = signal(false);

  /**
   * Built from the current state on each call. Indexing is disabled for every document during a
   * bulk run, and otherwise just for one that is queued or being indexed.
   */
  menuItems(document: KnowledgeDocument): readonly RecordAction[] {
    // Only the status counts here, so a document with status `indexed` and an `indexError` can be
    // tested as well.
    const canAsk = isIndexed(document);
    return [
      {
        id: 'view',
        label: 'View or edit',
        icon: 'eye',
        keys: 'Enter',
        run: () => this.open(document),
      },
      {
        id: 'test',
        label: canAsk ? 'Test retrieval in Assistant' : 'Index this item to test retrieval',
        icon: 'message',
        disabled: !canAsk,
        run: () => this.testRetrieval(document),
      },
      {
        id: 'index',
        label: indexLabel(document),
        icon: 'retry',
        disabled: this.bulkIndexing() || this.progress.isIndexing(document),
        run: () => this.openIndexDialog(document),
      },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        run: () => this.confirmRemove(document),
      },
    ];
  }

  /**
   * Fetches the code of the details ahead of time. The import in `view` then gets the module that
   * is already loaded, or joins the request that is still under way.
   */
  preload(): void {
    void import('../details/knowledge-detail-dialog');
  }

  async open({ id }: KnowledgeDocument): Promise<void> {
    await this.view(id);
  }

  /**
   * Needs only an id and reads the document anew, so the dialog starts from what the store has now
   * and not from a row that may be out of date.
   */
  async view(id: string): Promise<void> {
    await this.toasts.orTell('Knowledge Not Updated', async () => {
      const document = await this.store.get(id);
      // The row can outlive its document, for instance after a deletion elsewhere. Refreshing the
      // list takes such a row away.
      if (!document) {
        this.toasts.info('This knowledge item is no longer available.');
        await this.list.refresh();
        return;
      }
      const { KnowledgeDetailDialogComponent } = await import('../details/knowledge-detail-dialog');
      const changes = await openDialog<KnowledgeEditResult>(
        this.dialog,
        KnowledgeDetailDialogComponent,
        { data: document, ariaLabel: `Details for ${document.title}`, autoFocus: 'dialog' },
      );
      // Closing without changes gives nothing, and then neither an update nor a success message
      // follows.
      if (!changes) return;
      await this.store.update(id, changes);
      this.toasts.success('Knowledge updated');
    });
  }

  /** Leads to a chat that answers from this document alone. */
  async testRetrieval({ id }: KnowledgeDocument): Promise<void> {
    // The id travels in the address, as in `/assistant?knowledge=<id>`, so the assistant page
    // needs no state from this one.
    await this.router.navigate(['/assistant'], { queryParams: { knowledge: id } });
  }

  async openIndexDialog(document: KnowledgeDocument): Promise<void> {
    const { IndexDialogComponent } = await import('../index/index-dialog');
    const data: IndexDialogData = { document, models: this.models };
    const chosen = await openDialog<{ readonly selection?: EmbeddingSelection }>(
      this.dialog,
      IndexDialogComponent,
      { data, ariaLabel: `Index ${document.title}`, disableClose: false },
    );
    // A dismissed dialog gives undefined and stops here. An object without a `selection` still
    // means yes: the document is then indexed with no selection passed on.
    if (chosen) await this.indexDocument(document, chosen.selection);
  }

  /** The row tells how it goes, so that nobody has to wait for it. */
  private async indexDocument(
    { id, title }: KnowledgeDocument,
    selection: EmbeddingSelection | undefined,
  ): Promise<void> {
    // The check and the `add` run without an await between them, so two quick requests for the
    // same document can't both pass. Other documents are not held up, which a single busy flag
    // would do.
    if (this.indexing.has(id)) return;
    this.indexing.add(id);
    try {
      // A call that succeeds can still report that the index was not activated. That case is told
      // as a failure, with the error from the result if there is one.
      const { activated, error } = await this.store.indexDocument(id, selection);
      if (activated) this.toasts.success(`“${title}” is ready for retrieval`);
      else {
        const reason = error ?? 'The index was not activated. Retry indexing.';
        this.toasts.error('Indexing Failed', reason);
      }
    } catch (error) {
      const reason = failureText(error, 'Could not index this knowledge item.');
      this.toasts.error('Indexing Failed', reason);
    } finally {
      // Runs after success and failure alike. If the id stayed in the set, this document could not
      // be indexed again until the page is opened anew.
      this.indexing.delete(id);
    }
  }

  async indexPending(): Promise<void> {
    // Asked before the confirmation, so that a running bulk job doesn't bring up a question that
    // leads nowhere.
    if (this.bulkIndexing()) return;
    const agreed = await this.confirmations.confirm({
      title: `Index ${knowledgeItems(this.list.pendingCount())}?`,
      message:
        'Builds a fresh search index for every item that is not currently ready for retrieval, one at a time. The selected local or remote embedding Agent processes every chunk and can take several minutes. No saved content is changed.',
      confirmText: 'Index all',
      icon: 'retry',
    });
    if (!agreed) return;
    await this.toasts.once(this.bulkIndexing, 'Indexing Failed', async () => {
      // The result may differ from the count in the question, because the store decides what is
      // pending when the work starts. With 5 indexed and 2 failed the toast reads "5 indexed, 2
      // failed" as an error; 7 and 0 give "7 knowledge items indexed".
      const { indexed, failed } = await this.store.indexPending();
      if (failed > 0) {
        this.toasts.error(
          'Some Items Were Not Indexed',
          `${indexed} indexed, ${failed} failed. Open a failed item to retry it.`,
        );
      } else this.toasts.success(`${knowledgeItems(indexed)} indexed`);
    });
  }

  async confirmRemove({ id, title }: KnowledgeDocument): Promise<void> {
    const agreed = await this.confirmations.confirm({
      title: 'Delete knowledge?',
      message: `"${title}" will be removed from the knowledge base.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.orTell('Knowledge Not Deleted', async () => {
      await this.store.remove(id);
      this.toasts.success('Knowledge deleted');
    });
  }

  async removeSelected(): Promise<void> {
    // A copy of the selection as it is now. What is deleted later is exactly what the question
    // counted, even if the selection changes while it is open.
    const ids = [...this.list.selectedIds()];
    if (ids.length === 0 || this.deleting()) return;
    const items = counted(ids.length, 'item');
    const agreed = await this.confirmations.confirm({
      title: 'Delete selected knowledge?',
      message: `Are you sure you want to remove ${items} from the knowledge base?`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.once(this.deleting, 'Some Knowledge Was Not Deleted', async () => {
      await this.store.removeMany(ids);
      // Reached only if `removeMany` did not throw, so after a failure the selection is still
      // there for another try.
      this.list.clearSelection();
      this.toasts.success(`${knowledgeItems(ids.length)} deleted`);
    });
  }
}

/**
 * A document that was never indexed, or is queued or being indexed, falls through to "Index".
 * "Reindex" is kept for those whose index exists or is out of date.
 */
function indexLabel({ index }: KnowledgeDocument): string {
  if (index.status === 'failed') return 'Retry indexing';
  return index.status === 'indexed' || index.status === 'reindex_required' ? 'Reindex' : 'Index';
}
