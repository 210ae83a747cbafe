/*
 * Draws the rows of the explorer and turns clicks, keys and menu choices into changes of the tree,
 * calls to the entry actions or outputs. Keys and menu items share one set of actions and meet in
 * run, so both ways do the same. Selection, open folders and rows live in the shared tree state;
 * this component adds the menu, the name field and the scrolling. When the editor turns to another
 * file, the folders above it are opened first, and the view scrolls once its row exists.
 */
import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import type { GitFileStatus } from '#shared/records/git';
import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { FileIconComponent } from '../../../../kit/icon/file-icon';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { detectPlatform } from '../../../../kit/keyboard/platform';
import { ListRowsDirective } from '../../../../kit/list/list-rows';
import { ContextMenuComponent } from '../../../../kit/menu/context-menu';
import { injectRowHeight } from '../rows/row-height';
import { RowWindowComponent } from '../rows/row-window';
import { changeMarks } from './change-marks';
import { EntryActions, type EntryMove } from './entry-actions';
import { treeKeyOf } from './entry-keys';
import { type EntryAction, ROOT, entryMenu } from './entry-menu';
import { ExplorerClipboardService } from './explorer-clipboard';
import { type ExplorerRow, absolutePath, parentOf } from './explorer-rows';
import { ExplorerTree } from './explorer-tree';

/** The tree of a workspace's files, with all that can be done with them. */
@Component({
  selector: 'qx-ide-file-tree',
  imports: [
    ContextMenuComponent,
    FileIconComponent,
    IconButtonComponent,
    IconComponent,
    ListRowsDirective,
    RowWindowComponent,
  ],
  templateUrl: './file-tree.html',
  styleUrl: './file-tree.css',
})
export class IdeFileTreeComponent {
  readonly activePath = input<string | null>(null);
  readonly gitChanges = input<readonly GitFileStatus[]>([]);
  readonly gitStaged = input<readonly GitFileStatus[]>([]);
  /** The folder on this machine. */
  readonly workspaceRoot = input('');

  readonly nodeClicked = output<WorkspaceTreeNode>();
  readonly nodeDoubleClicked = output<WorkspaceTreeNode>();
  readonly openChanges = output<WorkspaceTreeNode>();
  readonly addFileToChat = output<WorkspaceTreeNode>();
  readonly reloadTree = output();
  readonly entryMoved = output<EntryMove>();

  protected readonly tree = inject(ExplorerTree);
  protected readonly clipboard = inject(ExplorerClipboardService);
  protected readonly actions = inject(EntryActions);
  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('scroller');
  private readonly nameField = viewChild<ElementRef<HTMLInputElement>>('nameField');
  private readonly menu = viewChild.required(ContextMenuComponent);

  protected readonly rowHeight = injectRowHeight(1.5);
  /**
   * The path tells rows apart; rows that stand for no entry have made-up paths for this.
   */
  protected readonly identify = ({ node }: ExplorerRow) => node.path;
  /**
   * Encoding the path keeps spaces out of the id, which may not contain any: 'my file.ts' gives
   * 'entry-my%20file.ts'.
   */
  protected readonly entryId = (node?: WorkspaceTreeNode) =>
    node ? `entry-${encodeURIComponent(node.path)}` : null;
  protected readonly typedName = signal('');
  protected readonly marks = computed(() => changeMarks(this.gitChanges(), this.gitStaged()));

  private readonly platform = detectPlatform();
  private readonly menuNode = signal(ROOT);
  /**
   * Computed from signals, so the items follow when the folder is opened or the clipboard changes.
   */
  protected readonly menuItems = computed(() => {
    const node = this.menuNode();
    const state = {
      isOpen: this.tree.expanded().has(node.path),
      isChanged: this.marks().has(node.path),
      clipboard: this.actions.pasteable(),
    };
    return entryMenu(node, state, this.platform);
  });
  /** The file that the editor has turned to, until its row is in view. */
  private readonly wanted = linkedSignal(this.activePath);

  constructor() {
    // The actions have no outputs of their own, so they get these callbacks to reach the parent.
    this.actions.tell({
      open: (node) => this.nodeClicked.emit(node),
      reload: () => this.reloadTree.emit(),
      moved: (move) => this.entryMoved.emit(move),
    });
    effect(() => {
      const path = this.activePath();
      // reveal reads which folders are open. If that were tracked, closing a folder above the
      // active file would open it again at once.
      if (path) untracked(() => this.tree.reveal(path));
    });
    afterRenderEffect(() => {
      const path = this.wanted();
      // Read only to be tracked: folders are listed one after another, and each change of the rows
      // gives another chance to find the file.
      this.tree.rows();
      // Once the row was found the wish is cleared, so later changes of the rows don't pull the
      // view back to the file.
      if (path && untracked(() => this.scrollTo(path, 'smooth'))) this.wanted.set(null);
    });
    // Runs when the name field appears, so the user can type at once.
    afterRenderEffect(() => {
      const field = this.nameField()?.nativeElement;
      field?.focus();
    });
  }

  focus(): void {
    // Without preventScroll the browser could move the view to bring the focused element into
    // sight.
    this.scroller().nativeElement.focus({ preventScroll: true });
  }

  protected onClick(node: WorkspaceTreeNode): void {
    this.tree.selectedPath.set(node.path);
    if (node.type === 'dir') this.tree.toggle(node.path);
    else this.nodeClicked.emit(node);
  }

  protected onDoubleClick(node: WorkspaceTreeNode): void {
    if (node.type === 'file') this.nodeDoubleClicked.emit(node);
  }

  /** A right click on an entry or beside them all; or the menu key, for what is selected. */
  protected onMenu(event: MouseEvent, clicked = ROOT): void {
    event.preventDefault();
    event.stopPropagation();
    // Button 2 is the right mouse button; a context menu event with another button is taken as
    // coming from the keyboard.
    const isKey = event.button !== 2;
    const node = isKey ? (this.tree.selected() ?? ROOT) : clicked;
    // The workspace folder has an empty path and no row, so a click beside the entries leaves the
    // selection alone.
    if (node.path) this.tree.selectedPath.set(node.path);
    this.menuNode.set(node);
    const { left, top } = this.scroller().nativeElement.getBoundingClientRect();
    const below = { x: left + 24, y: top + this.offsetOf(node.path) + this.rowHeight() };
    this.menu().openAt(isKey ? below : { x: event.clientX, y: event.clientY });
  }

  protected runMenuItem(id: string): void {
    // The menu gives back a plain string; finding the item again yields a typed action, and an
    // unknown id does nothing.
    const item = this.menuItems().find((known) => known.id === id);
    if (item) this.run(item.id, this.menuNode());
  }

  protected onKey(event: KeyboardEvent): void {
    // Keys typed into the name field bubble up to here. Without this check, Delete or an arrow key
    // in the field would act on the selected entry.
    if (event.target !== event.currentTarget) return;
    const key = treeKeyOf(event, this.platform);
    const node = this.tree.selected();
    const isOpen = node !== undefined && this.tree.expanded().has(node.path);
    switch (key) {
      case undefined:
        // Each return in this switch skips the end of the method, so the key keeps its usual
        // effect; a break marks it as used.
        return;
      case 'escape':
        // Escape takes back a cut only. What was copied stays in the clipboard.
        if (this.clipboard.entry()?.mode !== 'cut') return;
        this.clipboard.clear();
        break;
      case 'down':
        this.moveSelection(1);
        break;
      case 'up':
        this.moveSelection(-1);
        break;
      case 'right':
        if (node?.type !== 'dir') return;
        // On an open folder the next row is its first child, if it has one.
        if (isOpen) this.moveSelection(1);
        else this.onClick(node);
        break;
      case 'left':
        if (!node) return;
        // onClick toggles, so on an open folder it closes it.
        if (isOpen) this.onClick(node);
        else this.selectParent(node);
        break;
      case 'paste':
      case 'reveal':
        if (key === 'paste' && !this.actions.pasteable()) return;
        // Pasting and revealing also make sense for the workspace folder, so they work without a
        // selection; the actions below need an entry.
        this.run(key, node ?? ROOT);
        break;
      default:
        if (!node) return;
        this.run(key, node);
    }
    event.preventDefault();
    event.stopPropagation();
  }

  /** What is typed counts once the field is left; without a name, nothing is made. */
  protected endCreate(name: string): void {
    if (!this.tree.creating()) return;
    void this.actions.commitCreate(name);
    this.typedName.set('');
    this.focus();
  }

  private run(action: EntryAction, node: WorkspaceTreeNode): void {
    const { actions } = this;
    // The Record type demands a function for each action, so a new EntryAction doesn't compile
    // until it is handled here.
    const run: Record<EntryAction, () => unknown> = {
      newFile: () => actions.startCreate('file', node.path),
      newFolder: () => actions.startCreate('dir', node.path),
      open: () => this.onClick(node),
      openChanges: () => this.openChanges.emit(node),
      addToChat: () => this.addFileToChat.emit(node),
      reveal: () => actions.reveal(node),
      cut: () => actions.keep('cut', node),
      copy: () => actions.keep('copy', node),
      paste: () => actions.paste(node, this.activePath()),
      copyPath: () => actions.copyPath(absolutePath(this.workspaceRoot(), node.path)),
      copyRelativePath: () => actions.copyPath(node.path),
      rename: () => actions.rename(node),
      delete: () => actions.delete(node),
    };
    // Some actions may return a promise; nothing here waits for it.
    void run[action]();
  }

  private selectParent({ path }: WorkspaceTreeNode): void {
    const parent = parentOf(path);
    // An entry at the top level has no parent row, so the selection stays where it is.
    if (parent) this.select(parent);
  }

  private moveSelection(step: number): void {
    const entries = this.tree.entries();
    // Without a selection the walk starts from the file in the editor.
    const from = this.tree.selected()?.path ?? this.activePath();
    const here = entries.findIndex(({ path }) => path === from);
    // If the start has no row, the first entry is taken. Otherwise the step stops at both ends:
    // with 5 entries, going down from index 4 gives min(5, 4) = 4. In an empty tree there is no
    // node, and nothing is selected.
    const next = here === -1 ? 0 : Math.max(0, Math.min(here + step, entries.length - 1));
    const node = entries[next];
    if (node) this.select(node.path);
  }

  private select(path: string): void {
    this.tree.selectedPath.set(path);
    this.scrollTo(path, 'instant');
  }

  /** Answers false while the entry has no row. */
  private scrollTo(path: string, behavior: ScrollBehavior): boolean {
    const element = this.scroller().nativeElement;
    const offset = this.offsetOf(path);
    if (Number.isNaN(offset)) return false;
    const below = offset + this.rowHeight() - element.clientHeight;
    // Scrolls no further than needed. With rows of 24 pixels in a view of 200, an offset of 190
    // gives 190 + 24 - 200 = 14 pixels down, an offset of -30 gives 30 up, and one of 100 gives
    // none.
    const distance = offset < 0 ? offset : Math.max(0, below);
    if (distance !== 0) element.scrollBy({ top: distance, behavior });
    return true;
  }

  /** Pixels from the top of the view to the entry's row. */
  private offsetOf(path: string): number {
    // Searches all rows, not just entries, because loading and naming rows take up a line too.
    const index = this.tree.rows().findIndex(({ node }) => node.path === path);
    if (index === -1) return Number.NaN;
    // Relies on all rows having the same height: row 10 at 24 pixels, scrolled by 100, lies at 240
    // - 100 = 140. A negative result means above the view.
    return index * this.rowHeight() - this.scroller().nativeElement.scrollTop;
  }
}
