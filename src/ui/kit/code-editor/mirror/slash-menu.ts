/*
 * Offers commands as completions through the editor's language data, next to any other sources
 * there.
 */
import type { CompletionContext } from '@codemirror/autocomplete';
import { EditorState, type Extension } from '@codemirror/state';
import { type EditorView, placeholder } from '@codemirror/view';

import type { SlashCommand } from '../code-editor';

/** Lists the commands while the user types "/" and the beginning of a name. An empty text says so. */
export function slashMenu(
  commands: readonly SlashCommand[],
  run: (command: SlashCommand) => void,
): Extension {
  if (commands.length === 0) return [];
  const autocomplete = (context: CompletionContext) => {
    const typed = context.matchBefore(/(?:^|\s)\/\w*$/);
    if (!typed) return null;
    // The match may begin with the space before the slash: in "Some text /di" it starts at 9 and
    // the slash is at 10. That space has to stay.
    const slash = typed.from + typed.text.indexOf('/');
    return {
      from: slash,
      validFor: /^\/[\w ]*$/,
      options: commands.map((command, index) => ({
        label: `/${command.label}`,
        displayLabel: command.label,
        detail: command.description,
        boost: -index,
        apply: (view: EditorView, _: unknown, from: number, to: number) => {
          // The typed text goes first, so that the command finds the document without it.
          view.dispatch({ changes: { from, to } });
          run(command);
        },
      })),
    };
  };
  return [
    EditorState.languageData.of(() => [{ autocomplete }]),
    placeholder('Write, or type / for a menu'),
  ];
}
