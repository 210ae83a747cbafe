/**
 * Documents come from strangers, and what they say is filled in like our own templates. So only what
 * the caller gives can stand in it: `{{ secrets.KEY }}` would send that secret to the API.
 */
export function importedText(text: string): string {
  return text
    .replace(/\{\{([^{}]*)\}\}/g, (_tag, expression: string) => {
      const name = expression.trim();
      return /^input(?:\.[\w-]+)+$/.test(name) ? `{{ ${name} }}` : placeholder(name);
    })
    .replace(/\{\{(?! input\.[\w.-]+ \}\})/g, '{ {');
}

/** Stands for a value that the caller gives. */
export const placeholder = (name: string): string =>
  `{{ input.params.${placeholderName(name) || 'value'} }}`;

/** A name as templates can hold it. */
export const placeholderName = (name: string): string =>
  name.replace(/^\W+|\W+$/g, '').replace(/[^\w.-]+/g, '_');

/** A path with a placeholder for each `{name}`. */
export const importedPath = (path: string): string =>
  importedText(path).replace(/(?<!\{)\{([^{}/]+)\}(?!\})/g, (_variable, name: string) =>
    placeholder(name),
  );
