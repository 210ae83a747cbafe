import {
  Component,
  type ElementRef,
  afterNextRender,
  inject,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { KnowledgeHit } from '#shared/records/knowledge';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';
import { KnowledgeStore } from '../../../services/knowledge-store';
import { LatestRequest } from '../../../services/latest-request';
import { withoutPlaces } from '../details/text-pieces';

const HITS = 6;

/** Shows the passages that the knowledge base has for a question, as an agent would get them. */
@Component({
  selector: 'qx-find-panel',
  imports: [FieldErrorComponent, IconButtonComponent],
  host: { role: 'region', 'aria-labelledby': 'find-passages' },
  template: `
    <header>
      <h2 id="find-passages">Find passages</h2>
      <button qxIconButton="x" label="Close" (click)="closed.emit()"></button>
    </header>
    <form (submit)="$event.preventDefault(); search(question.value)">
      <input
        #question
        class="qx-input"
        aria-label="Question"
        placeholder="What do you want to know?"
      />
      <button class="qx-button" [attr.aria-disabled]="searching()">
        {{ searching() ? 'Searching…' : 'Search' }}
      </button>
    </form>
    <div class="body" [attr.aria-busy]="searching()">
      <qx-field-error [message]="error()" />
      @for (hit of hits(); track $index) {
        <article>
          <button type="button" [title]="'View ' + hit.title" (click)="view.emit(hit.documentId)">
            {{ hit.title }}
          </button>
          <p>{{ hit.text }}</p>
        </article>
      } @empty {
        @if (!error()) {
          <p class="qx-hint" role="status">
            @if (searched()) {
              Nothing in your documents fits this question. Try other words.
            } @else {
              Ask a question to see which passages of your documents answer it.
            }
          </p>
        }
      }
    </div>
  `,
  styleUrls: ['../side-panel.css', './find-panel.css'],
})
export class FindPanelComponent {
  private readonly store = inject(KnowledgeStore);
  private readonly request = new LatestRequest();
  private readonly question = viewChild.required<ElementRef<HTMLInputElement>>('question');

  readonly closed = output();
  /** The user wants to see the whole document. */
  readonly view = output<string>();

  protected readonly hits = signal<readonly (KnowledgeHit & { readonly text: string })[]>([]);
  protected readonly searching = signal(false);
  protected readonly searched = signal(false);
  protected readonly error = signal('');

  constructor() {
    afterNextRender(() => this.question().nativeElement.focus());
  }

  protected async search(question: string): Promise<void> {
    const isLatest = this.request.begin();
    const query = question.trim();
    this.error.set('');
    this.searching.set(query !== '');
    if (!query) {
      this.hits.set([]);
      this.searched.set(false);
      return;
    }
    try {
      const hits = await this.store.search(query, HITS);
      if (isLatest())
        this.hits.set(hits.map((hit) => ({ ...hit, text: withoutPlaces(hit.content) })));
    } catch (error) {
      if (!isLatest()) return;
      this.hits.set([]);
      this.error.set(failureText(error, 'Retrieval search is unavailable.'));
    } finally {
      if (isLatest()) {
        this.searched.set(true);
        this.searching.set(false);
      }
    }
  }
}
