/*
 * Derives the preview of the open template in a chain of computed values. The content of the draft
 * is filled with the data of the chosen persona, and the result becomes code, table rows, slides
 * or a page, depending on the profile of the format. Computed values are lazy, so a shape that
 * nobody reads is not worked out. The page also passes through `EditedPlace`, which remembers the
 * previous page in order to mark the last change.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';

import { createIsolatedPreview } from '../../../../../kit/result/isolated-preview';
import { prettyJson } from '../../../../../kit/result/pretty-json';
import { FORMATS } from '../formats';
import { OpenTemplate } from '../open-template';
import { EDITED_ID, EditedPlace } from './edited-place';
import { columnLetter, slidesOf, tablePreview } from './outlines';
import { documentPage } from './preview-page';
import { sampleDocument } from './sample-document';
import { personaOf, personas, themeOf, themes } from './samples';

/** More rows than these say nothing new about a template. */
const MOST_ROWS = 200;

/** The open template as a finished document, with what somebody might have entered. */
@Component({
  selector: 'qx-template-preview',
  templateUrl: './live-preview.html',
  styleUrl: './live-preview.css',
})
export class TemplatePreviewComponent {
  private readonly open = inject(OpenTemplate);

  protected readonly personas = personas;
  protected readonly themes = themes;
  protected readonly personaId = signal('persona-1');
  protected readonly themeId = signal('modern');
  protected readonly theme = computed(() => themeOf(this.themeId()));
  /**
   * Starts again at the first slide when the id changes; an index kept from a longer deck could
   * point past the end.
   */
  protected readonly slideIndex = linkedSignal({ source: this.open.id, computation: () => 0 });

  /**
   * Until a draft is open the preview treats it as empty markdown.
   */
  protected readonly format = computed(() => this.open.draft()?.template.format ?? 'markdown');
  protected readonly profile = computed(() => FORMATS[this.format()]);
  private readonly content = computed(() => this.open.draft()?.template.content ?? '');
  private readonly isOffered = computed(() => !!this.open.draft()?.presentation.collection);
  private readonly filled = computed(() =>
    sampleDocument(this.content(), personaOf(this.personaId()), this.format(), this.isOffered()),
  );

  protected readonly code = computed(() =>
    this.format() === 'json' ? prettyJson(this.filled()) : this.filled(),
  );
  private readonly allRows = computed(() => tablePreview(this.filled()));
  protected readonly rows = computed(() => this.allRows().slice(0, MOST_ROWS));
  /**
   * With 230 rows 200 are shown and this gives 30; up to the limit it is 0.
   */
  protected readonly moreRows = computed(() => this.allRows().length - this.rows().length);
  protected readonly letters = computed(() => {
    // Rows can differ in length, so the widest one shown decides: 3 cells give A, B and C. The 0
    // covers an empty list, for which `Math.max` would return -Infinity.
    const length = Math.max(0, ...this.rows().map((row) => row.length));
    return Array.from({ length }, (_, index) => columnLetter(index));
  });
  protected readonly slides = computed(() => slidesOf(this.filled()));

  private readonly place = new EditedPlace();
  private readonly page = computed(() => {
    const { preview } = this.profile();
    // Code, tables and slides are not drawn as a page, and `place` keeps what it last saw.
    if (preview !== 'html' && preview !== 'document') return '';
    const filled = this.filled();
    const page =
      preview === 'html' && filled.trim()
        ? filled
        : documentPage(filled, this.format(), this.theme());
    // `mark` changes the state of `place`, which works because a computed value runs again only
    // after a change. The content is passed beside the page so that another persona or theme,
    // which alters only the page, leaves the mark on its element.
    return this.place.mark(this.open.editing.visit, this.content(), page);
  });
  protected readonly frame = createIsolatedPreview(() => this.page(), {
    startAt: EDITED_ID,
    isClosed: () => false,
  });

  protected firstWord(name: string): string {
    return name.split(' ', 1)[0] ?? name;
  }
}
