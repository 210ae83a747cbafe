/*
 * Wraps one CodeMirror view and turns what happens in it into the calls of `CodeViewEvents`. The
 * constructor starts from a new state or takes up one that `leave` gave earlier, and from then on
 * changes go through `dispatch` to a single update listener. That listener tells of a changed text
 * unless the change is marked as coming from outside, and of the cursor's place in either case.
 * `leave` has to be called before `destroy`, since it reads the state and the scroll position from
 * the living view.
 */
import { autocompletion } from '@codemirror/autocomplete';
import type { LanguageSupport } from '@codemirror/language';
import {
  Annotation,
  Compartment,
  EditorState,
  type Extension,
  StateEffect,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';

import type { CodeDefinition } from '#shared/records/language';

import type { ConflictBlock, GitLineChanges } from '../text-marks';
import type { LeftText } from '../editor-memory';
import type { ScriptLanguage } from '../script-language';
import { editingSetup, indentationOf, readingSetup } from './base-setup';
import { intelligence } from './intelligence';
import { conflictMarks, gitGutter, markConflicts } from './line-marks';
import * as operations from './text-operations';

export { languageOf } from './languages';

export interface CodeViewOptions {
  readonly parent: HTMLElement;
  /** What screen readers call the text. */
  readonly name: string;
  /**
   * Wins over the text in `left`, which is changed to match this one.
   */
  readonly text: string;
  readonly syntax: LanguageSupport | undefined;
  readonly readOnly: boolean;
  readonly language: ScriptLanguage | undefined;
  /** How the user left this text before. */
  readonly left: LeftText | undefined;
  readonly extensions: Extension;
}

/** What a view tells of what the user does. */
export interface CodeViewEvents {
  changed(): void;
  moved(place: { readonly line: number; readonly col: number }): void;
  blurred(): void;
  save(): void;
  format(): void;
  openDefinition(definition: CodeDefinition): void;
}

/** Marks a text that the user has not written here. */
const fromOutside = Annotation.define<true>();

/** What can't be changed is still searched and copied by keys. */
const focusable = EditorView.contentAttributes.of({ tabindex: '0' });

/** A text with all that helps to read and write it. */
export class CodeView {
  private readonly view: EditorView;
  /**
   * Holds the git marks apart from the other extensions, so that they can be exchanged without
   * setting up the rest again.
   */
  private readonly gitSlot = new Compartment();

  constructor(options: CodeViewOptions, events: CodeViewEvents) {
    const { parent, text, left } = options;
    const extensions = [this.extensionsFor(options, events), this.gitSlot.of([])];
    const { state, scroll } = left
      ? takeUp(left, text, extensions)
      : { state: EditorState.create({ doc: text, extensions }) };
    this.view = new EditorView({ parent, state, ...(scroll && { scrollTo: scroll }) });
    // The update listener is silent while a view is created, so a cursor that was taken up has to
    // be told here. It needs `this.view`, and so comes last.
    if (left) this.tellPlace(events);
  }

  private extensionsFor(options: CodeViewOptions, events: CodeViewEvents): Extension {
    const { text, syntax, readOnly, language } = options;
    // Returns true so that CodeMirror takes the key as handled. The act is called without its
    // object, so `save` and `format` must not rely on `this`.
    const does = (act: () => void) => () => (act(), true);
    // Extensions that come earlier have precedence: the keys for writing are tried before those
    // for reading, and the two keys at the end come after both.
    return [
      language
        ? intelligence(language, (_, found) => events.openDefinition(found))
        : autocompletion(),
      readOnly ? focusable : [editingSetup, indentationOf(text)],
      readingSetup,
      syntax ?? [],
      syntax?.language.name === 'markdown' ? EditorView.lineWrapping : [],
      conflictMarks,
      options.extensions,
      keymap.of([
        { key: 'Mod-s', run: does(events.save), preventDefault: true },
        { key: 'Shift-Alt-f', run: does(events.format), preventDefault: true },
      ]),
      EditorView.contentAttributes.of({ 'aria-label': options.name }),
      EditorState.readOnly.of(readOnly),
      EditorView.editable.of(!readOnly),
      EditorView.domEventHandlers({ blur: () => events.blurred() }),
      EditorView.updateListener.of(({ docChanged, selectionSet, transactions }) => {
        // A text from outside must not be told as the user's, or it would go back to where it came
        // from. Undoing it makes a transaction without the mark, and that one is told.
        const isOurs = !transactions.some((each) => each.annotation(fromOutside));
        if (docChanged && isOurs) events.changed();
        if (docChanged || selectionSet) this.tellPlace(events);
      }),
    ];
  }

  private tellPlace(events: CodeViewEvents): void {
    const { head } = this.view.state.selection.main;
    const line = this.view.state.doc.lineAt(head);
    events.moved({ line: line.number, col: head - line.from + 1 });
  }

  get text(): string {
    return this.view.state.doc.toString();
  }

  /** The lines in which something is selected. */
  get selection(): { from: number; to: number; text: string } | undefined {
    const { doc, selection } = this.view.state;
    if (selection.main.empty) return undefined;
    const [first, last] = [doc.lineAt(selection.main.from), doc.lineAt(selection.main.to)];
    return { from: first.number, to: last.number, text: doc.sliceString(first.from, last.to) };
  }

  get hasFocus(): boolean {
    return this.view.hasFocus;
  }

  focus(): void {
    this.view.focus();
  }

  /** Takes a text from outside. The user can take it back. */
  setText(text: string): void {
    // Sends the difference as changes to the present state rather than a new state, which keeps
    // the history that undoing needs.
    const changes = operations.changeTo(this.view.state.doc, text);
    this.view.dispatch({ changes, annotations: fromOutside.of(true) });
  }

  /** Runs one of the text operations, and lets the user go on typing. */
  operate(make: (text: typeof operations, state: EditorState) => TransactionSpec): void {
    // Has no mark of an outside text, so the listener tells of the change as if the user had typed
    // it.
    this.view.dispatch(make(operations, this.view.state), { scrollIntoView: true });
    this.view.focus();
  }

  /** Selects the line, from 1, in the middle of the view. */
  revealLine(line: number): void {
    const { doc } = this.view.state;
    // `doc.line` throws for a number outside the text, so such a line is passed over without a
    // word.
    if (line < 1 || line > doc.lines) return;
    const { from, to } = doc.line(line);
    this.view.dispatch({
      selection: { anchor: from, head: to },
      effects: EditorView.scrollIntoView(from, { y: 'center' }),
    });
  }

  showGitChanges(changes: GitLineChanges | null): void {
    // The marks are made for the text as it is at this moment, and replace those that were in the
    // slot.
    const marks = gitGutter(changes, this.view.state.doc);
    this.view.dispatch({ effects: this.gitSlot.reconfigure(marks) });
  }

  showConflicts(blocks: readonly ConflictBlock[]): void {
    markConflicts(this.view, blocks);
  }

  leave(): LeftText {
    return { state: this.view.state, scroll: this.view.scrollSnapshot() };
  }

  destroy(): void {
    this.view.destroy();
  }
}

/** The text as the user left it, with what has changed in it since. */
function takeUp({ state: left, scroll }: LeftText, text: string, extensions: Extension) {
  // Made from the old text, because both the state and the scroll position are still counted in
  // it.
  const changes = left.changes(operations.changeTo(left.doc, text));
  // The extensions are exchanged first, since the old ones would call the events of the view that
  // was left. The text changes in a second step under the new ones. No view exists yet, so neither
  // step is told as a change.
  const { state } = left.update({ effects: StateEffect.reconfigure.of(extensions) }).state.update({
    changes,
  });
  return { state, scroll: scroll.map(changes) };
}
