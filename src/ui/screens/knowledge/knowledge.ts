/*
 * Runs the knowledge page: it loads the list of documents, opens and closes the panels for adding
 * and finding, and moves the focus between them. The services in `providers` are created once for
 * each instance of the page, so the component, its actions and its child components share the same
 * list, progress and models. Construction reads the list and the models, and an applied sync of
 * knowledge reads the list again. Handlers change state first and move the focus only after
 * Angular has rendered, because the element to focus may not exist before.
 */
import {
  Component,
  DestroyRef,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import type { KnowledgeDocument } from '#shared/records/knowledge';

import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { statusText } from '../../kit/badge/status-text';
import { CollectionComponent } from '../../kit/collection/collection-view';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { ColumnDirective } from '../../kit/collection/templates';
import { FileIntakeDirective } from '../../kit/composer/attachments/file-intake';
import { FileIconComponent } from '../../kit/icon/file-icon';
import { IconComponent } from '../../kit/icon/icon';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { MomentPipe } from '../../kit/time/moment';
import { SyncRefreshService } from '../../services/sync-refresh';
import { AddPanelComponent } from './add/add-panel';
import { NewDocuments } from './add/new-documents';
import { EmbeddingModels } from './embedding-models';
import { FindPanelComponent } from './find/find-panel';
import { IndexProgress } from './list/index-progress';
import { KnowledgeActions } from './list/knowledge-actions';
import { isIndexedByWords } from './list/knowledge-filters';
import { KnowledgeListView } from './list/knowledge-list-view';

/** The documents that questions are answered from. Files can be dropped anywhere on the page. */
@Component({
  selector: 'qx-knowledge',
  imports: [
    AddPanelComponent,
    CollectionComponent,
    ColumnDirective,
    FileIconComponent,
    FileIntakeDirective,
    FindPanelComponent,
    IconComponent,
    MomentPipe,
    PageHeaderComponent,
    RefreshButtonComponent,
    StatusBadgeComponent,
  ],
  providers: [EmbeddingModels, IndexProgress, KnowledgeActions, KnowledgeListView, NewDocuments],
  templateUrl: './knowledge.html',
  styleUrl: './knowledge.css',
})
export default class KnowledgeComponent {
  protected readonly view = inject(KnowledgeListView);
  protected readonly actions = inject(KnowledgeActions);
  protected readonly additions = inject(NewDocuments);
  protected readonly models = inject(EmbeddingModels);
  protected readonly progress = inject(IndexProgress);
  private readonly injector = inject(Injector);
  private readonly list = viewChild.required<CollectionComponent<KnowledgeDocument>>('list');
  private readonly addPanel = viewChild(AddPanelComponent);
  private readonly addButton = viewChild.required<ElementRef<HTMLElement>>('addButton');
  private readonly findButton = viewChild.required<ElementRef<HTMLElement>>('findButton');

  /**
   * A template reaches only members of its class, so the two imported functions are held as
   * fields.
   */
  protected readonly statusText = statusText;
  protected readonly isIndexedByWords = isIndexedByWords;
  protected readonly finding = signal(false);
  protected readonly canAdd = computed(
    () => !this.models.loading() && this.models.options().length > 0,
  );
  /**
   * The order of the checks matters: while the models load there may be no options yet, and asking
   * for that first would tell the user to install a model too early. Once loading is over, an
   * error of the models goes before the general advice.
   */
  protected readonly addHint = computed(() => {
    if (this.models.loading()) return 'Checking available embedding models…';
    if (this.canAdd()) return 'Add a document to your knowledge base';
    return (
      this.models.error() ||
      'No embedding model is available yet. Install one from AI Agents → Local models (mxbai-embed-large, bge-m3 or nomic-embed-text), and make sure that Agent is active.'
    );
  });

  constructor() {
    const refresh = () => void this.view.refresh();
    // `inject` works only in an injection context, so both calls have to stay in the constructor.
    inject(SyncRefreshService).whenApplied(['knowledge'], refresh, inject(DestroyRef));
    refresh();
    void this.models.load();
  }

  protected toggleAdd(): void {
    // An open add panel is closed only if the user isn't finding something. With both true, the
    // click leads back to adding instead.
    if (this.additions.isOpen() && !this.finding()) this.closeAdd();
    else this.openAdd();
  }

  protected openAdd(): void {
    this.finding.set(false);
    this.additions.open();
    // The panel is looked up inside the callback, since the query has no result until the panel is
    // rendered.
    this.afterRender(() => this.addPanel()?.focus());
  }

  protected closeAdd(): void {
    this.additions.close();
    this.returnFocus(this.addButton());
  }

  protected closeFind(): void {
    this.finding.set(false);
    this.returnFocus(this.findButton());
  }

  protected async drop(files: readonly File[]): Promise<void> {
    this.finding.set(false);
    await this.additions.drop(files);
    this.afterRender(() => this.addPanel()?.focus());
  }

  protected async save(): Promise<void> {
    const id = await this.additions.save();
    // Meanwhile the user may have gone on with something else.
    if (id) this.afterRender(() => isFocusLost() && this.list().show(id));
  }

  /**
   * Gives the focus back to the button that opened a panel, unless the user has already put it
   * somewhere else.
   */
  private returnFocus({ nativeElement }: ElementRef<HTMLElement>): void {
    this.afterRender(() => isFocusLost() && nativeElement.focus());
  }

  /**
   * Handlers run outside an injection context, so the injector is passed along. The read phase
   * comes after the writes of the same render.
   */
  private afterRender(act: () => void): void {
    afterNextRender({ read: act }, { injector: this.injector });
  }
}

/**
 * When the element with the focus is removed from the page, the body becomes the active element.
 */
const isFocusLost = () => document.activeElement === document.body;
