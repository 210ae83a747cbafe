/** A condition asks whether there is one, and `default` has a value for when there is none. */
const ASKS_FIRST_RE = /^\s*(?:(?:#if|#unless|else)\b.*|default\s+\S+)/s;
const SECRET_RE = /(?<![\w.@/-])(?:@root\.|(?:\.\.\/)+)?secrets\.([A-Za-z_][\w.-]*)/g;

/** The names of the secrets that templates anywhere in a JSON value can't do without, in order. */
export function secretNamesIn(value: unknown): string[] {
  const tags = JSON.stringify(value).matchAll(/\{\{([^{}]*)\}\}/g);
  const names = Array.from(tags, ([, tag = '']) => {
    const read = tag.replace(/\\"(?:(?!\\").)*\\"|'[^']*'/g, '""').replace(ASKS_FIRST_RE, '');
    return Array.from(read.matchAll(SECRET_RE), ([, name = '']) => name);
  });
  return [...new Set(names.flat())].sort();
}
