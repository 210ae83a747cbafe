import { Service, computed, inject, signal } from '@angular/core';

import type { FormPrefill } from '../../../kit/form-runtime/form-runtime';
import { AppStore } from '../../../services/app-store';
import { failureText } from '../../../services/failure-text';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import type { ContextMenuSelection } from '../parts/context-menu/context-menu';
import { collectionsOf } from './knowledge-collections';

/** What the next message is about: knowledge, a workflow, an app or a folder. */
@Service()
export class ChatContext {
  private readonly toasts = inject(ToastService);
  private readonly knowledge = inject(KnowledgeStore);
  private readonly workflowStore = inject(WorkflowStore);
  private readonly appStore = inject(AppStore);

  readonly documents = this.knowledge.documents;
  readonly workflows = this.workflowStore.workflows;
  readonly apps = this.appStore.apps;
  /** By the ids that the apps have. */
  readonly categoryNames = computed(
    () => new Map(this.appStore.categories().map(({ id, name }) => [id, name])),
  );

  readonly selection = signal<ContextMenuSelection | null>(null);
  readonly projectPath = signal<string | null>(null);

  readonly collections = computed(() => collectionsOf(this.documents()));
  readonly document = computed(() => this.chosen('rag', this.documents()));
  readonly collection = computed(() => this.chosen('rag', this.collections()));
  readonly documentIds = computed(() => {
    const document = this.document();
    return this.collection()?.documents.map(({ id }) => id) ?? (document ? [document.id] : []);
  });
  readonly hasKnowledge = computed(() => this.documentIds().length > 0);
  readonly workflow = computed(() => this.chosen('workflow', this.workflows()));
  readonly app = computed(() => this.chosen('app', this.apps()));
  /** The document answers with its own words, without a model. */
  readonly isVerbatim = computed(() => this.document()?.enhanceWithAi === false);

  /** The chosen app is to be run before anything can be asked about it. */
  readonly appAwaitsRun = computed(() => this.app() !== undefined && !this.appHasRun());
  readonly appHasRun = signal(false);
  readonly appCollapsed = signal(false);
  /** Values of an earlier run for the app's form. */
  readonly appPrefill = signal<FormPrefill | null>(null);

  /** Resolves when it is known what chats can be about, as far as that could be read. Never fails. */
  ready: Promise<unknown> = Promise.resolve();

  load(): void {
    const warn = (title: string) => (error: unknown) =>
      void this.toasts.warning(title, failureText(error, 'Open this page again to try once more.'));
    this.ready = Promise.all([
      this.workflowStore.load().catch(warn('Workflow Mode Unavailable')),
      this.appStore.load().catch(warn('Apps Unavailable')),
      this.appStore.loadCategories().catch(() => undefined),
      this.knowledge.load().catch(() => undefined),
    ]);
  }

  select(selection: ContextMenuSelection | null): void {
    const isOther = selection?.itemId !== this.selection()?.itemId;
    const isApp = selection?.categoryId === 'app';
    this.selection.set(selection);
    this.appPrefill.set(null);
    this.appHasRun.set(false);
    if (isApp && isOther) this.appCollapsed.set(false);
    // An answer from documents does not look into a folder.
    if (selection?.categoryId === 'rag') this.projectPath.set(null);
  }

  /** Whether there still is what a chat was about. */
  knows({ categoryId, itemId }: ContextMenuSelection): boolean {
    const lists: Readonly<Record<string, readonly { readonly id: string }[]>> = {
      rag: [...this.documents(), ...this.collections()],
      workflow: this.workflows(),
      app: this.apps(),
    };
    return lists[categoryId]?.some(({ id }) => id === itemId) ?? false;
  }

  private chosen<Item extends { readonly id: string }>(
    category: string,
    items: readonly Item[],
  ): Item | undefined {
    const selection = this.selection();
    if (selection?.categoryId !== category) return undefined;
    return items.find(({ id }) => id === selection.itemId);
  }
}
