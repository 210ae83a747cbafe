/*
 * Connects an editor to a language service that answers by character offset. Completion, hover,
 * diagnostics and going to a definition each send the current text through `tell` first and ask
 * afterwards, because an offset means nothing without the text it was taken from. They share the
 * memory of the text sent last, which belongs to one call of `intelligence`.
 */
import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  autocompletion,
} from '@codemirror/autocomplete';
import { linter, lintGutter } from '@codemirror/lint';
import type { Extension, Text } from '@codemirror/state';
import { EditorView, hoverTooltip, keymap } from '@codemirror/view';

import type { CodeCompletion, CodeDefinition, CodeHover } from '#shared/records/language';

import type { ScriptLanguage } from '../script-language';

const HOVER_MS = 350;
const LINT_MS = 750;

/** The kinds of names as the list shows them. All others are plain text. */
const COMPLETION_TYPES: Readonly<Record<string, readonly string[]>> = {
  function: ['method', 'function', 'local function'],
  class: ['class'],
  type: ['interface', 'type', 'type parameter', 'alias'],
  enum: ['enum', 'enum member'],
  namespace: ['module', 'external module name'],
  keyword: ['keyword'],
  property: ['property', 'getter', 'setter'],
  variable: ['var', 'let', 'const', 'local var', 'parameter'],
};

/** Completion, hover, problems and the way to a definition, as the main process knows them. */
export function intelligence(
  language: ScriptLanguage,
  openDefinition: (view: EditorView, definition: CodeDefinition) => void,
): Extension {
  let told: Text | undefined;
  /** Before every question: the answer is about this text. */
  async function tell(text: Text): Promise<void> {
    // `eq` compares contents, so asking again about an unchanged text sends nothing.
    if (told?.eq(text)) return;
    told = text;
    await language.update(text.toString());
  }

  async function complete(context: CompletionContext): Promise<CompletionResult | null> {
    const word = context.matchBefore(/[\w$]*/);
    const isMember = context.matchBefore(/\.\s*[\w$]*/) !== null;
    // While typing, the list opens only within a name or after a dot. After `foo.` the word is
    // empty, but `isMember` holds; after a plain space nothing is asked unless the user calls for
    // the list.
    if (!context.explicit && !isMember && !word?.text) return null;
    await tell(context.state.doc);
    const found = await language.completions(context.pos);
    if (found.length === 0) return null;
    // As long as only name characters follow, CodeMirror filters this result instead of asking
    // again.
    return { from: word?.from ?? context.pos, options: found.map(toOption), validFor: /^[\w$]*$/ };
  }

  async function goTo(view: EditorView, offset: number): Promise<void> {
    await tell(view.state.doc);
    const definitions = await language.definition(offset);
    // A definition without a path cannot be opened; if none has one, nothing happens.
    const definition = definitions.find(({ path }) => path !== null);
    if (definition) openDefinition(view, definition);
  }

  return [
    autocompletion({ override: [complete] }),
    hoverTooltip(
      async (view, offset) => {
        await tell(view.state.doc);
        const hover = await language.hover(offset);
        if (!hover?.contents) return null;
        return { pos: offset, create: () => ({ dom: drawHover(hover) }) };
      },
      { hoverTime: HOVER_MS },
    ),
    linter(
      async ({ state: { doc } }) => {
        await tell(doc);
        const found = await language.diagnostics();
        return found
          .filter(({ from }) => from <= doc.length)
          .map(({ from, to, message, severity }) => {
            // Keeps the range within the text: with 100 characters, a problem from 95 to 120 ends
            // at 100, and one that starts at 101 has been dropped above.
            return { from, to: Math.max(from, Math.min(to, doc.length)), message, severity };
          });
      },
      { delay: LINT_MS },
    ),
    lintGutter(),
    keymap.of([
      { key: 'F12', run: (view) => (void goTo(view, view.state.selection.main.head), true) },
    ]),
    EditorView.domEventHandlers({
      mousedown(event, view) {
        if (event.button !== 0 || !(event.ctrlKey || event.metaKey)) return false;
        const offset = view.posAtCoords({ x: event.clientX, y: event.clientY });
        if (offset === null) return false;
        event.preventDefault();
        void goTo(view, offset);
        // Tells CodeMirror that the click is dealt with, so that it does not change the selection
        // as well.
        return true;
      },
    }),
  ];
}

export function toOption({ name, kind, sortText }: CodeCompletion): Completion {
  const found = Object.entries(COMPLETION_TYPES).find(([, kinds]) => kinds.includes(kind));
  // What sorts first ranks highest.
  return { label: name, type: found?.[0] ?? 'text', boost: -rankOf(sortText) };
}

/**
 * Only the digits count: "11" gives a boost of -11 and stands above "15" with -15. A text without
 * digits ranks as 15, while "0" remains 0 because the fallback applies to the empty string alone.
 */
const rankOf = (sortText: string): number => Number(sortText.replaceAll(/\D/g, '') || 15);

/** Both texts come from source code: they are never markup. */
function drawHover({ contents, documentation }: CodeHover): HTMLElement {
  const box = document.createElement('div');
  box.className = 'cm-intel-hover';
  const add = (name: string, text: string) => {
    const part = document.createElement('div');
    part.className = name;
    part.textContent = text;
    box.append(part);
  };
  add('cm-intel-signature', contents);
  if (documentation) add('cm-intel-docs', documentation);
  return box;
}
