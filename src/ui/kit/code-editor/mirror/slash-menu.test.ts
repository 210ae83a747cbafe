/*
 * Asks the slash menu's completion source directly, without opening a list, and records which
 * commands were run.
 */
import {
  CompletionContext,
  type CompletionResult,
  type CompletionSource,
} from '@codemirror/autocomplete';
import { EditorView } from '@codemirror/view';

import { slashMenu } from './slash-menu';

const offer = (doc: string) => {
  const ran: string[] = [];
  const commands = ['Heading 1', 'Divider'].map((label) => ({
    label,
    description: '',
    run: () => undefined,
  }));
  const extensions = slashMenu(commands, ({ label }) => void ran.push(label));
  const view = new EditorView({ doc, extensions });
  const [source] = view.state.languageDataAt<CompletionSource>('autocomplete', doc.length);
  // `false` stands for a list that opens by typing, not by request.
  const found = source?.(new CompletionContext(view.state, doc.length, false));
  return { view, ran, found: found as CompletionResult | null };
};

it('offers commands after a slash that begins a word, and takes what was typed of them away', () => {
  const { view, ran, found } = offer('Some text /di');
  // The source returns all commands and leaves the filtering to CodeMirror, so "Divider" is second
  // although "/di" was typed. The slash is at offset 10 and the text ends at 13.
  const option = found?.options[1];
  expect([found?.from, option?.displayLabel]).toEqual([10, 'Divider']);
  if (option && typeof option.apply === 'function') option.apply(view, option, 10, 13);
  expect([view.state.doc.toString(), ran]).toEqual(['Some text ', ['Divider']]);
});

it.each(['https:/', '1/2', 'a'])('leaves %j alone', (text) => {
  expect(offer(text).found).toBeNull();
});
