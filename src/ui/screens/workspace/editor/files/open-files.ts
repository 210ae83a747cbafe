import { type Signal, computed, inject, signal } from '@angular/core';

import { EditorMemory } from '../../../../kit/code-editor/editor-memory';
import { ConfirmService } from '../../../../kit/confirm/confirm';
import { failureText } from '../../../../services/failure-text';
import { TaskStore } from '../../../../services/task-store';
import { ToastService } from '../../../../services/toast';
import { baseName } from '../../base-name';
import { Formatting } from './formatting';
import { keepDrafts, keepTabs, readDrafts, readTabs } from './kept-tabs';
import { type OpenFileRecord, type ViewMode, isModified, toRecord } from './open-file';

/** The workspace that the editor is part of. It decides which file is shown. */
export interface EditorHost {
  readonly taskId: Signal<string>;
  readonly activePath: Signal<string | null>;
  activate(path: string | null): void;
  /** A file that was to be opened can't be read. */
  reportMissing(path: string): void;
}

/** What became of a file whose encoding lacks letters that were written in it. */
const AS_UTF8 = { encoding: 'utf-8', chosenEncoding: undefined } as const;

const fits = (text: string, encoding: OpenFileRecord['encoding']): boolean =>
  encoding !== 'latin1' || !/[\u0100-\uffff]/.test(text);

/** The files that have a tab. Create it while the component that shows them is constructed. */
export class OpenFiles {
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  private readonly memory = inject(EditorMemory);

  readonly formatting = new Formatting();

  private readonly files = signal<readonly OpenFileRecord[]>([]);
  /** What is being read, and whether it is only to be looked at. */
  private readonly loading = signal<ReadonlyMap<string, boolean>>(new Map());
  /** The paths that were shown, the last one first. */
  private visited: readonly string[] = [];
  /** The files whose drafts this window answers for: it has written in them, saved or closed them. */
  private readonly changed = new Set<string>();
  private readonly saves = new Map<string, Promise<void>>();
  private reloads: Promise<void> | undefined;
  private reloadsAgain = false;

  /** In the order of their tabs. */
  readonly openFiles = this.files.asReadonly();
  /** Paths that are being read and have no tab yet. */
  readonly loadingOnlyPaths = computed(() =>
    [...this.loading().keys()].filter((path) => !this.get(path)),
  );
  readonly activeFile = computed(() => this.get(this.activePath()));
  readonly activePath: EditorHost['activePath'];
  readonly taskId: EditorHost['taskId'];

  constructor(private readonly host: EditorHost) {
    this.activePath = host.activePath;
    this.taskId = host.taskId;
  }

  get(path: string | null): OpenFileRecord | undefined {
    return this.files().find((file) => file.path === path);
  }

  /** Shows a file. With `preview` it is only looked at, and the next such file takes its place. */
  async openFile(path: string, { preview = false } = {}): Promise<void> {
    if (this.get(path)) {
      if (!preview) this.pinFile(path);
      return this.setActivePath(path);
    }
    this.setActivePath(path);
    const isRead = this.loading().has(path);
    // The second click of two keeps the tab that the first one has asked for.
    if (!isRead || !preview) this.loading.update((files) => new Map(files).set(path, preview));
    if (isRead) return;
    const file = await this.readNew(path);
    if (file) this.add({ ...file, preview: this.loading().get(path) ?? preview });
    this.endLoading([path]);
  }

  /** Tells the user when a file can't be opened. */
  private async readNew(path: string): Promise<OpenFileRecord | undefined> {
    try {
      return toRecord(await this.tasks.readFile(this.taskId(), path));
    } catch (error) {
      this.reportFailure(path, failureText(error, 'read failed.'));
      return undefined;
    }
  }

  private endLoading(paths: readonly string[]): void {
    this.loading.update((all) => new Map([...all].filter(([path]) => !paths.includes(path))));
  }

  private add(file: OpenFileRecord): void {
    const replaced = file.preview ? this.files().find(({ preview }) => preview) : undefined;
    if (replaced) {
      this.memory.forget(replaced.path);
      this.files.update((files) => files.map((each) => (each === replaced ? file : each)));
    } else this.files.update((files) => [...files, file]);
    this.keep();
  }

  private reportFailure(path: string, reason: string): void {
    const name = baseName(path);
    if (/not found|ENOENT|no such file/i.test(reason)) {
      this.toasts.warning(
        'File No Longer Exists',
        `${name} was deleted or moved. The Explorer has been refreshed.`,
      );
    } else this.toasts.error('Could Not Open File', `${name}: ${reason}`);
    this.host.reportMissing(path);
    if (this.visited[0] === path) this.setActivePath(this.firstPath());
  }

  firstPath(): string | null {
    return this.files()[0]?.path ?? null;
  }

  setActivePath(path: string | null): void {
    this.visit(path);
    this.host.activate(path);
  }

  /** The workspace shows a file by itself when it closes what was in front of it. */
  visit(path: string | null): void {
    if (path === null || path === this.visited[0]) return;
    this.visited = [path, ...this.visited.filter((each) => each !== path)];
    this.keep();
  }

  /** Tabs go with their files, or with the folder around them, and keep what is not saved. */
  followMove(from: string, to: string): void {
    const follow = (path: string): string =>
      path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path;
    const moved = this.paths().filter((path) => follow(path) !== path);
    if (moved.length === 0) return;
    const active = this.activePath();
    for (const path of moved) {
      this.changed.add(path).add(follow(path));
      const left = this.memory.recall(path);
      if (left) this.memory.keep(follow(path), left);
      this.memory.forget(path);
    }
    this.files.update((files) => files.map((file) => ({ ...file, path: follow(file.path) })));
    this.visited = this.visited.map(follow);
    if (active !== null && moved.includes(active)) this.host.activate(follow(active));
    this.keep();
    // The name tells what kind of file it is.
    void this.reloadOpenFiles();
  }

  pinFile(path: string): void {
    this.update(path, { preview: false });
  }

  setViewMode(path: string, viewMode: ViewMode): void {
    this.update(path, { viewMode });
  }

  /** Takes what the user has written. A file that is worked on keeps its tab. */
  onEdit(path: string, content: string): void {
    this.update(path, { content, preview: false });
    this.changed.add(path);
    this.keep();
  }

  moveTab(path: string, to: number): void {
    const file = this.get(path);
    if (!file) return;
    this.files.update((files) => files.filter((each) => each !== file).toSpliced(to, 0, file));
    this.keep();
  }

  /** Asks before changes are lost. */
  async closeFile(path: string): Promise<void> {
    const file = this.get(path);
    if (!file) return;
    const isConfirmed =
      !isModified(file) ||
      (await this.confirm.confirm({
        title: 'Unsaved Changes',
        message: `Your changes in ${baseName(path)} are not saved. Close it without them?`,
        confirmText: 'Close without saving',
        danger: true,
      }));
    if (!isConfirmed) return;
    this.answerFor(file);
    this.remove(path);
  }

  /** A file that is only read here may have a draft of another window. */
  private answerFor(file: OpenFileRecord): void {
    if (isModified(file)) this.changed.add(file.path);
  }

  private remove(path: string): void {
    const isActive = this.visited[0] === path;
    this.files.update((files) => files.filter((file) => file.path !== path));
    this.visited = this.visited.filter((each) => each !== path);
    this.memory.forget(path);
    // Back to where the user came from.
    const last = this.visited.find((each) => this.get(each)) ?? this.firstPath();
    if (isActive) this.setActivePath(last);
    this.keep();
  }

  async closeAllFiles(): Promise<void> {
    const isConfirmed =
      !this.files().some(isModified) ||
      (await this.confirm.confirm({
        title: 'Unsaved Changes',
        message: 'You have unsaved changes. Are you sure you want to close all tabs?',
        confirmText: 'Close all tabs',
        danger: true,
      }));
    if (!isConfirmed) return;
    for (const path of this.paths()) this.memory.forget(path);
    this.files().forEach((file) => this.answerFor(file));
    this.files.set([]);
    this.visited = [];
    this.setActivePath(null);
    this.keep();
  }

  /** Writes the text to disk. Saves of one file wait for each other. */
  save(path: string): Promise<void> {
    const turn = (this.saves.get(path) ?? Promise.resolve()).then(() => this.write(path));
    this.saves.set(path, turn);
    return turn;
  }

  /** What others have written meanwhile is replaced only when the user says so. */
  private async write(path: string): Promise<void> {
    const file = this.get(path);
    if (!file?.editable) return;
    const { original, encoding } = file;
    const content = (await this.formatting.tryFormat(file, 'save')) ?? file.content;
    try {
      const onDisk = await this.read(file).catch(() => undefined);
      if (onDisk && onDisk.original !== original && onDisk.original !== content) {
        if (!isModified(file)) return await this.reloadOpenFile(path);
        if (!(await this.confirmOverwriting(path))) return;
      }
      await this.tasks.writeFile(this.taskId(), path, content, { encoding: encoding ?? undefined });
      this.update(path, { original: content, ...(!fits(content, encoding) && AS_UTF8) });
      this.answerFor(file);
      this.keep();
    } catch (error) {
      this.toasts.error(
        'Could Not Save File',
        `${baseName(path)}: ${failureText(error, 'write failed.')} Your changes are still here.`,
      );
    }
  }

  async formatFile(path: string): Promise<void> {
    const file = this.get(path);
    if (!file) return;
    const text = await this.formatting.tryFormat(file, 'manual');
    // The user may have gone on writing.
    const isSame = file.editable && this.get(path)?.content === file.content;
    if (text !== undefined && isSame) this.onEdit(path, text);
  }

  openExternally(path: string): void {
    this.openOutside(path, 'open');
  }

  revealInFolder(path: string): void {
    this.openOutside(path, 'reveal');
  }

  private openOutside(path: string, mode: 'open' | 'reveal'): void {
    this.tasks.openFileExternal(this.taskId(), path, mode).catch((error: unknown) => {
      this.toasts.error(
        'Could Not Open File',
        `${baseName(path)}: ${failureText(error, 'failed.')}`,
      );
    });
  }

  private confirmOverwriting(path: string): Promise<boolean> {
    return this.confirm.confirm({
      title: 'File Changed on Disk',
      message: `${baseName(path)} has changed on disk since you opened it. Saving replaces those changes with your text.`,
      confirmText: 'Replace',
      danger: true,
      icon: 'warning',
    });
  }

  /** Reads the text anew in another encoding. */
  async changeEncoding(path: string, chosenEncoding: string): Promise<void> {
    const file = this.get(path);
    if (!file || isModified(file) || !chosenEncoding || chosenEncoding === file.encoding) return;
    await this.toasts.orTell('Encoding', async () => {
      this.replace(file, await this.read({ ...file, chosenEncoding }));
    });
  }

  /** Reads all files again that have no unsaved changes. A call during a round asks for one more. */
  async reloadOpenFiles(): Promise<void> {
    this.reloadsAgain = true;
    this.reloads ??= this.reloadInTurn().finally(() => (this.reloads = undefined));
    await this.reloads;
  }

  private async reloadInTurn(): Promise<void> {
    while (this.reloadsAgain) {
      this.reloadsAgain = false;
      // What the user looks at comes first.
      const isActive = (path: string) => Number(path === this.activePath());
      const paths = this.paths().toSorted((one, other) => isActive(other) - isActive(one));
      for (const path of paths) await this.reloadOpenFile(path);
    }
  }

  private async reloadOpenFile(path: string): Promise<void> {
    const file = this.get(path);
    if (!file || isModified(file)) return;
    try {
      this.replace(file, await this.read(file));
    } catch {
      const current = this.get(path);
      if (current && !isModified(current)) this.remove(path);
    }
  }

  private async read(file: OpenFileRecord): Promise<OpenFileRecord> {
    const { chosenEncoding, viewMode, path } = file;
    const view = await this.tasks.readFile(this.taskId(), path, chosenEncoding);
    return { ...toRecord(view), viewMode, chosenEncoding };
  }

  /** Puts what was read in place of what was there, unless the user has written or saved meanwhile. */
  private replace({ path, content, original }: OpenFileRecord, read: OpenFileRecord): void {
    const current = this.get(path);
    if (current?.content !== content || current.original !== original) return;
    const { viewMode, preview } = current;
    this.update(path, { ...read, viewMode, preview });
  }

  /** Opens the tabs again that the workspace had, with what was not saved in them. */
  async restoreTabs(): Promise<void> {
    const { paths, active } = readTabs(this.taskId());
    const drafts = new Map(readDrafts(this.taskId()).map((draft) => [draft.path, draft]));
    const all = [...new Set([...paths, ...drafts.keys()])];
    if (this.files().length > 0 || all.length === 0) return;
    this.loading.set(new Map(all.map((path) => [path, false])));
    const read = await Promise.all(all.map((path) => drafts.get(path) ?? this.readNew(path)));
    const restored = read.filter((file) => file !== undefined);
    this.files.update((files) => [...restored, ...files]);
    this.endLoading(all);
    // The user may have turned to a file already.
    const shown = this.visited[0] ?? this.get(active)?.path ?? restored.at(-1)?.path;
    if (shown !== undefined) this.setActivePath(shown);
    this.keep();
  }

  private paths(): string[] {
    return this.files().map(({ path }) => path);
  }

  private update(path: string, changes: Partial<OpenFileRecord>): void {
    this.files.update((files) =>
      files.map((file) => (file.path === path ? { ...file, ...changes } : file)),
    );
  }

  /** For the next time that this workspace is opened. */
  private keep(): void {
    keepTabs(this.taskId(), { paths: this.paths(), active: this.visited[0] ?? null });
    keepDrafts(this.taskId(), this.files(), this.changed);
    // What is saved or closed here can be written in elsewhere.
    const isOpen = (path: string) =>
      this.files().some((file) => file.path === path && isModified(file));
    for (const path of this.changed) if (!isOpen(path)) this.changed.delete(path);
  }
}
