import type { DraftedForm } from '#shared/forms/drafts/draft-form';
import type { NestedFormField } from '#shared/forms/field';
import { isRecord } from '#shared/workflow/json-value';

/** A tag, with the mark of a block that it opens or closes. */
const TAG = /\{\{\{?\s*([#/]\w+)?[^{}]*\}\}/g;
/** A text in quotes, closed or not, or the first name of a path. */
const WORD = /"(?:\\[^]|[^"\\])*"?|'(?:\\[^]|[^'\\])*'?|(?<![\w.@$-])[A-Za-z_$][\w$-]*/g;
const INPUT_PATH = /\binput\.(params\.|values\.)?([A-Za-z_$][\w$-]*)/g;

/**
 * Gives the fields of a drafted form their new keys wherever the steps of its workflow read them: as
 * `input.params.key` in any text, and as `key` alone within a tag.
 */
export function renameFormKeys(
  steps: unknown,
  {
    form,
    renamedKeys,
  }: { readonly form: Pick<DraftedForm['form'], 'fields'> } & Pick<DraftedForm, 'renamedKeys'>,
): unknown {
  if (renamedKeys.size === 0) return steps;
  const rowKeys = new Set(form.fields.flatMap(({ itemFields }) => keysOf(itemFields)));
  return rename(steps);

  function rename(value: unknown): unknown {
    if (typeof value === 'string') return renameInText(value);
    if (Array.isArray(value)) return value.map(rename);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, rename(part)]));
  }

  function renameInText(text: string): string {
    let loops = 0;
    const withTags = text.replace(TAG, (tag, block: string = '') => {
      const start = tag.indexOf(block) + block.length;
      const words = tag.slice(start).replace(WORD, (word, place: number, rest: string) => {
        // A loop reads such a name from its rows, unless "../" leads out of it.
        const isOfRow = loops > 0 && rowKeys.has(word) && rest[place - 1] !== '/';
        return isOfRow ? word : (renamedKeys.get(word) ?? word);
      });
      if (block === '#each') loops++;
      if (block === '/each') loops--;
      return tag.slice(0, start) + words;
    });
    return withTags.replace(INPUT_PATH, (path, place: string = '', key: string) => {
      const newKey = renamedKeys.get(key);
      return newKey ? `input.${place}${newKey}` : path;
    });
  }
}

const keysOf = (fields: readonly NestedFormField[] = []): string[] =>
  fields.flatMap(({ key, itemFields }) => [key, ...keysOf(itemFields)]);
