import type { FileFilter } from '../../desktop';
import { element } from './element';

/** The field for the name of a new file. */
export function createSaveName(name: string, filters: readonly FileFilter[]) {
  const field = element('input', {
    type: 'text',
    className: 'field',
    value: name,
    spellcheck: false,
    ariaLabel: 'Name',
  });

  const endingOf = (text: string) =>
    filters
      .flatMap(({ extensions }) => extensions)
      .find((ending) => text.toLowerCase().endsWith(`.${ending.toLowerCase()}`));

  return {
    field,
    /** Selects the name without its ending, so that typing keeps the kind of file. */
    begin(): void {
      field.focus();
      const end = field.value.lastIndexOf('.');
      field.setSelectionRange(0, end > 0 ? end : field.value.length);
    },
    /** Gives the name the ending of another kind of file. */
    changeKind({ extensions: [ending] }: FileFilter): void {
      const old = endingOf(field.value);
      if (old === undefined || ending === undefined || ending === '*') return;
      field.value = field.value.slice(0, -old.length) + ending;
    },
  };
}
