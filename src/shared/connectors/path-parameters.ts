/** The ways in which the path of an endpoint names a variable. */
const FORMS = [
  /\{\{\s*input\.params\.([\w.-]+)\s*\}\}/g,
  /\$\{([\w.-]+)\}/g,
  /(?<![{$])\{([\w.-]+)\}(?!\})/g,
  /(?:^|\/):([\w.-]+)(?=[/?#]|$)/g,
];

/** Each variable once: by the way in which it is written, then by its place in the path. */
export function pathParametersOf(path: string): string[] {
  const names = FORMS.flatMap((form) => Array.from(path.matchAll(form), ([, name = '']) => name));
  return [...new Set(names)];
}
