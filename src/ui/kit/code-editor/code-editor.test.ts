/*
 * Checks the editor component in a real page element, and how completions become options. `open`
 * builds the editor, then changes its text through the CodeMirror view and its keys through the
 * keymaps, while what the component emits is gathered in one list. That single list lets a test
 * check the order across outputs, such as the text before the save.
 */
import { TestBed } from '@angular/core/testing';
import { EditorView, runScopeHandlers } from '@codemirror/view';

import { prepareEditors } from './code-editor.fixture';
import { CodeEditorComponent } from './code-editor';
import { toOption } from './mirror/intelligence';
import type { ScriptLanguage } from './script-language';

/**
 * Answers each request with nothing found, so a test replaces just the calls that it watches.
 */
const SILENT: ScriptLanguage = {
  update: () => Promise.resolve(),
  completions: () => Promise.resolve([]),
  hover: () => Promise.resolve(null),
  definition: () => Promise.resolve([]),
  diagnostics: () => Promise.resolve([]),
  close: () => undefined,
};

describe('qx-code-editor', () => {
  beforeAll(prepareEditors);

  // Puts the editor into the document, where it can have the focus, and waits until it is built.
  // The view is looked up once: a later `set` with another `path` or `readOnly` would build a new
  // view, while `view`, `text`, `type` and `press` would still reach the old one.
  async function open(inputs: Readonly<Record<string, unknown>>) {
    const fixture = TestBed.createComponent(CodeEditorComponent);
    const host: HTMLElement = fixture.nativeElement;
    document.body.append(host);
    const { componentInstance: editor } = fixture;
    const heard: unknown[] = [];
    editor.valueChange.subscribe((text) => heard.push(text));
    editor.save.subscribe(() => heard.push('save'));
    editor.definitionOpen.subscribe((place) => heard.push(place));
    const set = async (values: Readonly<Record<string, unknown>>) => {
      for (const [name, value] of Object.entries(values))
        fixture.componentRef.setInput(name, value);
      await fixture.whenStable();
      await vi.waitFor(() => expect(host.querySelector('.cm-content')).not.toBeNull());
    };
    await set(inputs);
    const content = host.querySelector<HTMLElement>('.cm-content');
    const view = content && EditorView.findFromDOM(content);
    if (!view) throw new Error('There is no editor.');
    return {
      set,
      heard,
      editor,
      view,
      text: () => view.state.doc.toString(),
      // Inserts at the very beginning, so "a" and then "b" give "ba". It has no mark of an outside
      // text and counts as written by the user.
      type: (insert: string) => view.dispatch({ changes: { from: 0, insert } }),
      press: (key: string, init: KeyboardEventInit = {}) =>
        runScopeHandlers(view, new KeyboardEvent('keydown', { key, ...init }), 'editor'),
    };
  }

  it('leaves out a value that comes while the user writes, and takes it otherwise', async () => {
    const { set, heard, text, type, editor } = await open({ value: 'one\r\ntwo\r\n' });
    type('a');
    type('b');
    // The "b" still waits to be told, so this value is dropped even when the editor has no focus.
    await set({ value: 'an echo' });
    expect(text()).toBe('baone\ntwo\n');
    expect(heard).toEqual(['aone\r\ntwo\r\n']);
    editor.insertBlock('-');
    expect(heard.at(-1)).toBe('-baone\r\ntwo\r\n');
    // `insertBlock` has given the editor the focus, and while it has that, a new value is left
    // out.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    await set({ value: 'from outside' });
    expect(text()).toBe('from outside');
    expect(heard).toHaveLength(2);
  });

  it('tells the latest text before it asks to save', async () => {
    const { heard, type, press } = await open({ value: '' });
    type('a');
    type('b');
    press('s', { ctrlKey: true });
    expect(heard).toEqual(['a', 'ba', 'save']);
  });

  it('follows a name to its definition, with the text as it is now', async () => {
    const definition = vi.fn<ScriptLanguage['definition']>();
    const language = { ...SILENT, definition, update: vi.fn(SILENT.update) };
    const { heard, type, press, view } = await open({
      value: 'b();\nfunction a() {}',
      path: 'src/Main.TS',
      language,
    });
    type('a');
    const definitions = [
      [{ path: null, line: 7, character: 1 }],
      [{ path: 'src/Main.TS', line: 2, character: 1 }],
      [{ path: 'src/other.ts', line: 4, character: 1 }],
    ];
    for (const found of definitions) {
      definition.mockResolvedValueOnce(found);
      press('F12');
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
    expect(language.update.mock.calls).toEqual([['ab();\nfunction a() {}']]);
    const { from, to } = view.state.selection.main;
    expect(view.state.sliceDoc(from, to)).toBe('function a() {}');
    expect(heard.at(-1)).toEqual({ path: 'src/other.ts', line: 4 });
    expect(heard).toHaveLength(2);
  });
});

// A number in `sortText` becomes a negative boost, so "11" gives -11. Letters and an empty text
// both give -15.
it.each([
  [
    { name: 'run', kind: 'method', sortText: '11' },
    { type: 'function', boost: -11 },
  ],
  [
    { name: 'x', kind: 'local var', sortText: 'z' },
    { type: 'variable', boost: -15 },
  ],
  [
    { name: 'y', kind: 'warning', sortText: '' },
    { type: 'text', boost: -15 },
  ],
])('offers %j', (completion, option) => {
  expect(toOption(completion)).toEqual({ label: completion.name, ...option });
});
