/*
 * Turns typed text into a list of entries and reports what was chosen, without carrying it out.
 * The query signal leads: the items follow from it, the file index and the recent files, so an
 * index that is refreshed later updates the list by itself. Keys move the selected index, and
 * choosing emits a file, tab or action and then `closed`, on which the owner has to act. The field
 * takes the focus after the first render, and the element that had it before may get it back at
 * the end.
 */
import { CdkTrapFocus } from '@angular/cdk/a11y';
import {
  Component,
  DestroyRef,
  type ElementRef,
  type OnInit,
  afterNextRender,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { ListRowsDirective } from '../../../../kit/list/list-rows';
import { MarkedTextComponent } from '../../../../kit/small/marked-text';
import type { WorkspaceTab } from '../activity-bar';
import { injectRowHeight } from '../rows/row-height';
import { RowWindowComponent } from '../rows/row-window';
import { FileIndex } from './file-index';
import {
  type PaletteAction,
  type PaletteEntry,
  isFileQuery,
  paletteEntries,
  paletteIcon,
} from './palette-entries';

/** Pixels around the list. */
const PADDING = 4;

/** One field for files, commands and places of the workspace. */
@Component({
  selector: 'qx-ide-command-palette',
  imports: [
    CdkTrapFocus,
    IconComponent,
    ListRowsDirective,
    MarkedTextComponent,
    RowWindowComponent,
  ],
  host: { '(pointerdown)': 'onBackdrop($event)', '(focusout)': 'onLeave($event)' },
  templateUrl: './command-palette.html',
  styleUrl: './command-palette.css',
})
export class IdeCommandPaletteComponent implements OnInit {
  readonly taskId = input('');
  /** The latest first. */
  readonly recentFiles = input<readonly string[]>([]);
  readonly initialQuery = input('');

  readonly closed = output();
  readonly fileOpen = output<string>();
  readonly tabSelect = output<WorkspaceTab>();
  readonly action = output<PaletteAction>();

  private readonly index = inject(FileIndex);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');

  /**
   * Tells the destroy callback that a file was chosen, so that it leaves the focus alone.
   */
  private opensFile = false;
  protected readonly query = signal('');
  protected readonly selectedIndex = signal(0);
  protected readonly items = computed(() =>
    paletteEntries(this.query(), this.index.files(), this.recentFiles()),
  );
  /**
   * Undefined when the list is empty, which `choose` accepts.
   */
  protected readonly selected = computed(() => this.items()[this.selectedIndex()]);
  protected readonly isIndexing = computed(
    () => isFileQuery(this.query()) && !this.index.isReady(),
  );
  /** What stands out in the names of files. */
  protected readonly term = computed(() => (isFileQuery(this.query()) ? this.query() : ''));
  protected readonly iconOf = paletteIcon;
  protected readonly rowHeight = injectRowHeight(2);
  /**
   * Names alone are not unique: `config/app.json` and `config/dev/app.json` share the label
   * `app.json`, and only the path in `desc` tells them apart.
   */
  protected readonly identify = ({ label, desc }: PaletteEntry) => label + desc;

  constructor() {
    afterNextRender(() => this.focusInput());
    // Must be read now: after the first render the field itself has the focus.
    const owner = document.activeElement;
    inject(DestroyRef).onDestroy(() => {
      // A file that opens takes the focus itself, and the terminal has it already.
      const isLost = document.activeElement === document.body;
      if (isLost && !this.opensFile && owner instanceof HTMLElement) owner.focus();
    });
  }

  /**
   * Bound inputs have no values yet in the constructor, so they are read here. The initial query
   * is copied once, and later changes of that input do not reach the field.
   */
  ngOnInit(): void {
    this.query.set(this.initialQuery());
    void this.index.refresh(this.taskId());
  }

  /** Begins anew with this query. */
  show(query: string): void {
    // The same query again keeps the selection and the scroll position.
    if (query === this.query()) return;
    this.onQueryChange(query);
    // `focusInput` reads the value of the DOM element and not the signal, so it waits for a later
    // task, when the new query can have been rendered.
    setTimeout(() => this.focusInput());
  }

  protected onQueryChange(query: string): void {
    this.query.set(query);
    this.selectedIndex.set(0);
    this.list().nativeElement.scrollTop = 0;
  }

  protected onKeydown(event: KeyboardEvent): void {
    const count = this.items().length;
    const index = this.selectedIndex();
    const actions: Readonly<Record<string, () => void>> = {
      Escape: () => this.closed.emit(),
      ...(count > 0 && {
        // Both arrows wrap around. Of 3 entries, down from 2 gives 3 % 3 = 0, and up from 0 gives
        // (0 - 1 + 3) % 3 = 2. An empty list has no such actions, as a remainder by 0 would be
        // NaN.
        ArrowDown: () => this.select((index + 1) % count),
        ArrowUp: () => this.select((index - 1 + count) % count),
        Enter: () => this.choose(this.selected()),
      }),
    };
    // While an input method composes text, Enter and the arrows belong to it. Keys without an
    // action return before `preventDefault` and so go on editing the field.
    const run = event.isComposing ? undefined : actions[event.key];
    if (!run) return;
    event.preventDefault();
    run();
  }

  protected choose(entry: PaletteEntry | undefined): void {
    if (!entry) return;
    const { choice } = entry;
    if ('query' in choice) {
      this.query.set(choice.query);
      setTimeout(() => this.focusInput());
      return;
    }
    if ('file' in choice) {
      // Set before the events go out, as their receiver may destroy the palette, whose callback
      // reads this.
      this.opensFile = true;
      this.fileOpen.emit(choice.file);
    } else if ('tab' in choice) this.tabSelect.emit(choice.tab);
    else this.action.emit(choice.action);
    this.closed.emit();
  }

  /** A press beside the panel. */
  protected onBackdrop({ target, currentTarget }: Event): void {
    // Presses inside the panel bubble up to the host too, but with another target.
    if (target === currentTarget) this.closed.emit();
  }

  /** Another shortcut has led away. */
  protected onLeave({ relatedTarget, currentTarget }: FocusEvent): void {
    // `focusout` also bubbles when the focus moves within the palette. Without a `relatedTarget`,
    // as when the whole window loses the focus, the palette stays open.
    const isInside = (currentTarget as Element).contains(relatedTarget as Element | null);
    if (relatedTarget && !isInside) this.closed.emit();
  }

  /**
   * Scrolls by arithmetic, since a row far from the view may have no element to scroll to.
   */
  private select(index: number): void {
    this.selectedIndex.set(index);
    const list = this.list().nativeElement;
    const top = index * this.rowHeight();
    const below = top + this.rowHeight() - list.clientHeight + 2 * PADDING;
    // Moves only as far as needed. With rows of 32 pixels and a list of 328, row 12 has top 384
    // and below 96, so a list at 0 scrolls to 96. Going back to row 2, with top 64 and below -224,
    // brings it to 64.
    list.scrollTop = Math.max(Math.min(list.scrollTop, top), below);
  }

  private focusInput(): void {
    const { nativeElement: field } = this.field();
    field.focus();
    // Behind a lone ">" the caret goes to the end, as typing over a selected ">" would turn the
    // command search into a file search.
    if (field.value === '>') field.setSelectionRange(1, 1);
    else field.select();
  }
}
