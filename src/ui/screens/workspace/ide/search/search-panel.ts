/*
 * Connects the search view to a session and a replacer that it provides itself, so both live and
 * end with the panel. The session's hits are grouped by file and flattened into rows for the list,
 * while a chosen row either leaves as a place to open or folds its file. The task and the way to
 * save open files come from the parent.
 */
import {
  Component,
  type ElementRef,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { FilePlace } from '../../../../kit/code-editor/file-place';
import { FileIconComponent } from '../../../../kit/icon/file-icon';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ListRowsDirective } from '../../../../kit/list/list-rows';
import { VirtualListComponent } from '../../../../kit/list/virtual-list';
import { baseName } from '../../base-name';
import { injectRowHeight } from '../rows/row-height';
import { ReplaceAll } from './replace-all';
import { type SearchRow, lineParts, resultSummary, searchRows } from './search-rows';
import { SearchSession } from './search-session';

/**
 * Each key is also the name of a signal in `SearchSession`, which `toggle` looks up, so the two
 * must be renamed together.
 */
const OPTIONS = [
  { key: 'caseSensitive', label: 'Aa', title: 'Match Case (Aa)' },
  { key: 'wholeWord', label: '\\b', title: 'Match Whole Word (\\b)' },
  { key: 'isRegex', label: '.*', title: 'Use Regular Expression (.*)' },
] as const;

/** Finds text in the files of a workspace, and replaces it. */
@Component({
  selector: 'qx-ide-search-panel',
  imports: [
    FileIconComponent,
    IconButtonComponent,
    IconComponent,
    ListRowsDirective,
    VirtualListComponent,
  ],
  providers: [ReplaceAll, SearchSession],
  templateUrl: './search-panel.html',
  styleUrls: ['../panel.css', './search-panel.css'],
})
export class IdeSearchPanelComponent {
  readonly taskId = input.required<string>();
  /** Writes what is unsaved in the editor; answers whether that worked. */
  readonly saveOpenFiles = input<() => Promise<boolean>>(async () => true);
  readonly fileMatchOpen = output<FilePlace>();

  protected readonly session = inject(SearchSession);
  protected readonly replacing = inject(ReplaceAll);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  /**
   * Not required, since the list may be missing from the view; `focusResults` then does nothing
   * more.
   */
  private readonly list = viewChild(VirtualListComponent);

  protected readonly options = OPTIONS;
  protected readonly filtersOpen = signal(false);
  /**
   * Derived from the groups and the folded files, so folding one builds new rows without a new
   * search.
   */
  protected readonly rows = computed(() =>
    searchRows(this.session.groups(), this.session.collapsed()),
  );
  protected readonly summary = computed(() => resultSummary(this.session.groups()));
  protected readonly rowHeight = injectRowHeight(1.5);

  /**
   * A file row is known by its path and a line row by path and line, such as `a.ts` and `a.ts:3`.
   */
  protected readonly identify = ({ id }: SearchRow) => id;
  protected readonly lineParts = lineParts;
  protected readonly baseName = baseName;

  /**
   * Selecting the old query lets the next typed letter replace it.
   */
  focusInput(): void {
    this.field().nativeElement.focus();
    this.field().nativeElement.select();
  }

  protected search(): void {
    void this.session.search(this.taskId());
  }

  /**
   * `saveOpenFiles()` only reads the input here. The function it holds is called by `run` after
   * the user has agreed.
   */
  protected replaceAll(): void {
    void this.replacing.run(this.taskId(), this.saveOpenFiles());
  }

  protected toggle(option: (typeof OPTIONS)[number]['key']): void {
    this.session[option].update((isOn) => !isOn);
    // An option changes what matches, so the search runs at once, without the pause that typing
    // has.
    this.search();
  }

  /**
   * A row carries either a hit or a file, so only one of the two branches applies.
   */
  protected onOpen({ hit, file }: SearchRow): void {
    if (hit) this.fileMatchOpen.emit({ path: hit.path, line: hit.line });
    if (file) this.session.toggleFile(file.path);
  }

  protected focusResults(event: Event): void {
    event.preventDefault();
    this.list()?.focus();
  }
}
