import {
  Component,
  ElementRef,
  EnvironmentInjector,
  type OnDestroy,
  booleanAttribute,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';

import { LatestRequest } from '../../services/latest-request';
import { EditReports } from './edit-reports';
import { EditorMemory } from './editor-memory';
import type { FilePlace } from './file-place';
import type { CodeView, CodeViewEvents } from './mirror/code-view';
import type { BlockPlace } from './mirror/text-operations';
import type { ScriptLanguage } from './script-language';
import type { ConflictBlock, GitLineChanges } from './text-marks';

const WINDOWS_LINE = '\r\n';

/** A place in a text: both numbers from 1. */
export interface TextPlace {
  readonly line: number;
  readonly col: number;
}

export interface SlashCommand {
  readonly label: string;
  readonly description: string;
  readonly run: (editor: CodeEditorComponent) => void;
}

/** Loads what the editor is made of. Calling it early makes the first file open faster. */
export const loadEditor = () => import('./mirror/code-view');

/** Edits one text. The editor itself loads when the first one is shown. */
@Component({
  selector: 'qx-code-editor',
  template: '',
  styles: `
    :host {
      display: block;
      min-width: 0;
      min-height: 0;
      background: var(--qx-surface);
    }
  `,
})
export class CodeEditorComponent implements OnDestroy {
  /** What comes while the user is writing is an echo of older text: it is left out. */
  readonly value = input('');
  /** Its extension chooses the language. */
  readonly path = input('');
  /** With it, scripts are completed, checked and explained. */
  readonly language = input<ScriptLanguage>();
  readonly readOnly = input(false, { transform: booleanAttribute });
  /** What can be chosen from a list that "/" opens at the beginning of a word. */
  readonly slashCommands = input<readonly SlashCommand[]>([]);
  /** From 1: the line to show. */
  readonly focusLine = input<number | null>(null);
  readonly gitChanges = input<GitLineChanges | null>(null);
  readonly conflicts = input<readonly ConflictBlock[]>([]);
  /** Begins with the focus, unless another control has it. */
  readonly takesFocus = input(false, { transform: booleanAttribute });

  readonly valueChange = output<string>();
  readonly save = output();
  readonly format = output();
  readonly cursorChange = output<TextPlace>();
  /** The name under the cursor is defined in another file. */
  readonly definitionOpen = output<FilePlace>();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly environment = inject(EnvironmentInjector);
  private readonly memory = inject(EditorMemory, { optional: true });
  private readonly builds = new LatestRequest();
  private readonly reports = new EditReports(
    () => this.text(),
    (text) => this.valueChange.emit(text),
  );
  private readonly view = signal<CodeView | undefined>(undefined);
  private shownLanguage: ScriptLanguage | undefined;
  private shownPath = '';
  private usesWindowsLines = false;
  /** What was asked of the editor before it was there. */
  private waiting: ((view: CodeView) => void)[] = [];

  constructor() {
    effect(() => {
      const path = this.path();
      const readOnly = this.readOnly();
      untracked(() => void this.build(path, readOnly));
    });
    effect(() => {
      const value = this.value();
      untracked(() => {
        if (!this.view()?.hasFocus) this.showText(value);
      });
    });
    effect(() => {
      const line = this.focusLine();
      if (line !== null) untracked(() => this.revealLine(line));
    });
    effect(() => this.view()?.showGitChanges(this.gitChanges()));
    effect(() => this.view()?.showConflicts(this.conflicts()));
  }

  ngOnDestroy(): void {
    this.builds.begin();
    this.tearDown();
  }

  private async build(path: string, readOnly: boolean): Promise<void> {
    const isLatest = this.builds.begin();
    const editor = await loadEditor();
    const [syntax, { findPanel }, { slashMenu }] = await Promise.all([
      editor.languageOf(path),
      import('./mirror/find-panel'),
      import('./mirror/slash-menu'),
    ]);
    if (!isLatest()) return;
    this.tearDown();

    const value = this.value();
    this.usesWindowsLines = value.includes(WINDOWS_LINE) && !/[^\r]\n/.test(value);
    this.reports.reset(value);
    this.shownPath = path;
    this.shownLanguage = this.language();
    const view = new editor.CodeView(
      {
        parent: this.host,
        name: path || 'Text',
        text: withPlainLines(value),
        syntax,
        readOnly,
        language: this.shownLanguage,
        left: this.memory?.recall(path),
        extensions: [
          findPanel(this.environment),
          slashMenu(this.slashCommands(), (command) => command.run(this)),
        ],
      },
      this.events(),
    );
    this.view.set(view);
    for (const act of this.waiting.splice(0)) act(view);
    if (this.takesFocus()) this.takeFocus();
  }

  private events(): CodeViewEvents {
    return {
      changed: () => this.reports.schedule(),
      moved: (place) => this.cursorChange.emit(place),
      blurred: () => this.reports.flush(),
      save: () => {
        this.reports.flush();
        this.save.emit();
      },
      format: () => this.format.emit(),
      openDefinition: ({ path, line }) => {
        if (path && path !== this.path()) this.definitionOpen.emit({ path, line });
        else this.revealLine(line);
      },
    };
  }

  private tearDown(): void {
    const view = this.view();
    if (!view) return;
    this.reports.flush();
    this.shownLanguage?.close();
    this.memory?.keep(this.shownPath, view.leave());
    view.destroy();
    this.view.set(undefined);
  }

  private text(): string {
    const text = this.view()?.text ?? '';
    return this.usesWindowsLines ? text.replaceAll('\n', WINDOWS_LINE) : text;
  }

  /**
   * Shows a text in place of the one that is here, which the user can take back. While there are
   * changes that nobody was told about, it does nothing.
   */
  showText(text: string): void {
    const view = this.view();
    if (!view || this.reports.isPending || text === this.reports.known) return;
    view.setText(withPlainLines(text));
    this.reports.reset(text);
  }

  /** Selects the line, from 1, in the middle of the editor. */
  revealLine(line: number): void {
    this.whenShown((view) => view.revealLine(line));
  }

  selection(): CodeView['selection'] {
    return this.view()?.selection;
  }

  focusEditor(): void {
    this.view()?.focus();
  }

  /** Lets the user write, unless another control has the focus. A page as a whole is none. */
  takeFocus(): void {
    if (document.activeElement?.matches('body, main') ?? true) this.focusEditor();
  }

  /** Puts the texts around what is selected. */
  wrapSelection(before: string, after = before): void {
    this.operate((text, state) => text.wrapSelection(state, before, after));
  }

  /** Puts a text in place of what is selected. */
  insertText(inserted: string): void {
    this.operate((text, state) => text.insertText(state, inserted));
  }

  /** Takes the prefix from the selected lines when all have it, or else gives it to each of them. */
  toggleLinePrefix(prefix: string): void {
    this.operate((text, state) => text.toggleLinePrefix(state, prefix));
  }

  /** Makes the line a heading, or with level 0 an ordinary line. */
  setHeading(level: number): void {
    this.operate((text, state) => text.setHeading(state, level));
  }

  /** Puts a text on lines of its own, in place of what is selected or after it. */
  insertBlock(block: string, place?: BlockPlace): void {
    this.operate((text, state) => text.insertBlock(state, block, place));
  }

  private operate(make: Parameters<CodeView['operate']>[0]): void {
    this.whenShown((view) => {
      view.operate(make);
      this.reports.reportNow();
    });
  }

  private whenShown(act: (view: CodeView) => void): void {
    const view = this.view();
    if (view) act(view);
    else this.waiting.push(act);
  }
}

/** As the editor holds them: it knows only one way to end a line. */
const withPlainLines = (text: string): string =>
  text.includes('\r') ? text.replaceAll(/\r\n?/g, '\n') : text;
