/*
 * Draws the search panel of an editor as an Angular component and plugs it into CodeMirror's
 * search extension. The editor state holds the query: typing or a toggle dispatches a new one,
 * CodeMirror then updates the panel, and `refresh` reads the query back and counts its matches for
 * the template. The panel writes its own signals nowhere else. Since it floats over the text, the
 * extension also adds room above the first line and shifts the scroll position when the panel
 * opens and closes.
 */
import {
  ApplicationRef,
  Component,
  type ElementRef,
  type EnvironmentInjector,
  createComponent,
  input,
  signal,
  viewChild,
} from '@angular/core';
import {
  SearchQuery,
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  replaceAll,
  replaceNext,
  search,
  setSearchQuery,
} from '@codemirror/search';
import type { EditorState, Extension } from '@codemirror/state';
import { EditorView, runScopeHandlers } from '@codemirror/view';

import { IconButtonComponent } from '../../icon/icon-button';

/** More matches than this are not counted. */
const MOST_MATCHES = 1000;

/**
 * These are names of boolean fields of `SearchQuery`: `flip` negates the field and passes it on
 * under the same name.
 */
type Toggle = 'caseSensitive' | 'wholeWord' | 'regexp';

/** Finds and replaces in the text that an editor shows. */
@Component({
  selector: 'qx-find-panel',
  imports: [IconButtonComponent],
  host: { role: 'search', '(keydown)': 'onKey($event)' },
  template: `
    <div class="row">
      <input
        #field
        main-field
        class="qx-input"
        aria-label="Find"
        placeholder="Find"
        autocomplete="off"
        spellcheck="false"
        [attr.aria-invalid]="!query().valid && query().search !== '' ? true : null"
        [value]="query().search"
        (input)="change({ search: field.value })"
        (keydown.enter)="find($event)"
        (keydown.shift.enter)="find($event)"
      />
      @for (toggle of toggles; track toggle.key) {
        <button
          type="button"
          class="qx-icon-button qx-icon-button-small"
          [title]="toggle.label"
          [attr.aria-label]="toggle.label"
          [attr.aria-pressed]="query()[toggle.key]"
          (click)="flip(toggle.key)"
        >
          {{ toggle.sign }}
        </button>
      }
      <output>{{ found() }}</output>
      <button qxIconButton="arrow-up" label="Previous match" small (click)="previous()"></button>
      <button qxIconButton="arrow-down" label="Next match" small (click)="next()"></button>
      <button qxIconButton="x" label="Close" small (click)="close()"></button>
    </div>
    @if (!view().state.readOnly) {
      <div class="row">
        <input
          #replacement
          class="qx-input"
          aria-label="Replace"
          placeholder="Replace"
          autocomplete="off"
          spellcheck="false"
          [value]="query().replace"
          (input)="change({ replace: replacement.value })"
          (keydown.enter)="replace($event)"
        />
        <button type="button" class="qx-button qx-button-small" (click)="replace($event)">
          Replace
        </button>
        <button type="button" class="qx-button qx-button-small" (click)="replaceAll()">All</button>
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-1);
      width: min(27rem, 100%);
      padding: var(--qx-space-2);
      border: 1px solid var(--qx-border-strong);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      box-shadow: var(--qx-shadow-medium);
      font-size: var(--qx-type-small);
    }

    .row {
      display: flex;
      align-items: center;
      gap: 2px;
    }

    .qx-input {
      flex: 1;
      min-height: var(--qx-control-small);
      margin-inline-end: var(--qx-space-1);
      padding-block: 0;
    }

    .qx-button {
      margin-inline-start: var(--qx-space-1);
    }

    .qx-icon-button {
      font-size: var(--qx-type-small);
    }

    output {
      min-width: 4.75rem;
      padding-inline: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-variant-numeric: tabular-nums;
      text-align: end;
      white-space: nowrap;
    }
  `,
})
export class FindPanelComponent {
  readonly view = input.required<EditorView>();

  protected readonly toggles: readonly { key: Toggle; sign: string; label: string }[] = [
    { key: 'caseSensitive', sign: 'Aa', label: 'Match case' },
    { key: 'wholeWord', sign: 'ab', label: 'Whole words' },
    { key: 'regexp', sign: '.*', label: 'Regular expression' },
  ];
  /**
   * A copy of the query in the editor state, for the template. `change` leaves it alone and waits
   * for `refresh` to bring the new one.
   */
  protected readonly query = signal(new SearchQuery({ search: '' }));
  protected readonly found = signal('');
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  /** Shows what the editor searches for now. */
  refresh(state: EditorState): void {
    const query = getSearchQuery(state);
    this.query.set(query);
    // An empty search text or a broken regular expression is not valid: the count then stays
    // blank, and no cursor is made from the query.
    this.found.set(query.valid ? countMatches(state, query) : '');
  }

  /**
   * Selects the whole search text, so that typing replaces it. The field must have been rendered
   * before, since `viewChild.required` throws without it.
   */
  focus(): void {
    this.field().nativeElement.select();
  }

  protected change(part: Partial<SearchQuery>): void {
    // A `SearchQuery` is not changed but built anew, so every setting has to be carried over.
    // Without `literal`, a typed `\n` would begin to mean a line break after the first change.
    const { search: text, replace, caseSensitive, regexp, wholeWord, literal } = this.query();
    const query = { search: text, replace, caseSensitive, regexp, wholeWord, literal, ...part };
    this.view().dispatch({ effects: setSearchQuery.of(new SearchQuery(query)) });
  }

  protected flip(toggle: Toggle): void {
    this.change({ [toggle]: !this.query()[toggle] });
  }

  protected find(event: Event): void {
    event.preventDefault();
    // Angular's `keydown.enter` does not fire while Shift is held, so the template binds both
    // combinations to this method and the direction is told apart here.
    if (event instanceof KeyboardEvent && event.shiftKey) this.previous();
    else this.next();
  }

  /**
   * The commands read `view()` when they are called: the required input has no value yet while the
   * fields are initialised.
   */
  protected readonly next = () => findNext(this.view());
  protected readonly previous = () => findPrevious(this.view());
  protected readonly close = () => closeSearchPanel(this.view());
  protected readonly replaceAll = () => replaceAll(this.view());

  protected replace(event: Event): void {
    event.preventDefault();
    // Replaces the match only if it is the selected one, and selects the next; otherwise the first
    // press just selects a match.
    replaceNext(this.view());
  }

  protected onKey(event: KeyboardEvent): void {
    // The focus is in the panel, where the editor's own key handling does not reach. This runs the
    // key bindings that are registered for the search panel.
    if (runScopeHandlers(this.view(), event, 'search-panel')) event.preventDefault();
  }
}

/** Such as "2 of 7", where the selection is the second one. */
function countMatches(state: EditorState, query: SearchQuery): string {
  const { from, to } = state.selection.main;
  const matches = query.getCursor(state);
  let total = 0;
  let current = 0;
  for (let next = matches.next(); !next.done; next = matches.next()) {
    total++;
    // Only an exact selection counts as the current match. With seven matches and the cursor
    // merely inside the second, `current` stays 0 and the result is "7 found".
    if (next.value.from === from && next.value.to === to) current = total;
    // Every transaction counts anew from the start of the text, so this bounds the work in a long
    // one.
    if (total === MOST_MATCHES) return `${MOST_MATCHES}+ matches`;
  }
  if (total === 0) return 'No results';
  return current > 0 ? `${current} of ${total}` : `${total} found`;
}

/** Room above the first line, so that it can be scrolled out from under the panel. */
const ROOM = '5rem';

/**
 * The minimum height lets even a short text scroll by the added room. The scroll margin is the
 * panel's height, so that a match scrolled into view does not end up beneath it; without a panel
 * it is 0.
 */
const roomForPanel = [
  EditorView.theme({
    '.cm-panels:has(qx-find-panel) ~ .cm-scroller .cm-content': {
      minHeight: `calc(100% + ${ROOM})`,
      paddingTop: `calc(6px + ${ROOM})`,
    },
  }),
  EditorView.scrollMargins.of(({ dom }) => ({
    top: dom.querySelector<HTMLElement>('qx-find-panel')?.offsetHeight ?? 0,
  })),
];

/** Searching in an editor, over the text at its upper edge. */
export function findPanel(environmentInjector: EnvironmentInjector): Extension {
  const searching = search({
    top: true,
    literal: true,
    createPanel(view) {
      const panel = createComponent(FindPanelComponent, { environmentInjector });
      // The order matters: the template needs `view` and the query for its first rendering, and
      // `detectChanges` has to create the search field before `mount` selects its text.
      panel.setInput('view', view);
      panel.instance.refresh(view.state);
      environmentInjector.get(ApplicationRef).attachView(panel.hostView);
      panel.changeDetectorRef.detectChanges();
      let room = 0;
      return {
        dom: panel.location.nativeElement,
        top: true,
        mount() {
          // The text stays where it is.
          const padding = Number.parseFloat(getComputedStyle(view.contentDOM).paddingTop);
          // The style already includes the room for the panel, while the editor still reports the
          // padding it measured before. With 86px now and 6px then, the text has moved down by
          // 80px, and scrolling by as much makes up for it.
          room = padding - view.documentPadding.top;
          view.scrollDOM.scrollTop += room;
          panel.instance.focus();
        },
        update({ state, transactions }) {
          // Updates without a transaction, such as those after scrolling, change neither text,
          // selection nor query, so nothing is counted again.
          if (transactions.length > 0) panel.instance.refresh(state);
        },
        destroy() {
          view.scrollDOM.scrollTop -= room;
          panel.destroy();
        },
      };
    },
  });
  return [searching, roomForPanel];
}
