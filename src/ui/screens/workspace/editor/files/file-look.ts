import { baseName } from '../../base-name';

/** What stands for each of several extensions: the first entry that names the extension counts. */
type ByExtension<Value extends string> = Readonly<Partial<Record<Value, string>>>;

const LANGUAGES: ByExtension<string> = {
  TypeScript: 'ts',
  'TypeScript JSX': 'tsx',
  JavaScript: 'js mjs cjs',
  'JavaScript JSX': 'jsx',
  JSON: 'json',
  HTML: 'html htm',
  CSS: 'css',
  SCSS: 'scss',
  Sass: 'sass',
  Less: 'less',
  Markdown: 'md markdown',
  Python: 'py',
  Rust: 'rs',
  Go: 'go',
  Java: 'java',
  Kotlin: 'kt',
  'C#': 'cs',
  'C++': 'cpp',
  C: 'c',
  PHP: 'php',
  Ruby: 'rb',
  Shell: 'sh',
  YAML: 'yaml yml',
  XML: 'xml',
  SQL: 'sql',
  Vue: 'vue',
  Svelte: 'svelte',
  TOML: 'toml',
  Env: 'env',
  SVG: 'svg',
};

/** What stands after the last dot, in lower case. A name without one counts whole. */
const extensionOf = (path: string): string =>
  baseName(path)
    .slice(baseName(path).lastIndexOf('.') + 1)
    .toLowerCase();

function find<Value extends string>(table: ByExtension<Value>, path: string): Value | undefined {
  const extension = extensionOf(path);
  for (const value in table) if (table[value]?.split(' ').includes(extension)) return value;
  return undefined;
}

/** The language of a file as people call it. */
export const langLabel = (path: string): string =>
  find(LANGUAGES, path) ?? (extensionOf(path).toUpperCase() || 'Plain Text');
