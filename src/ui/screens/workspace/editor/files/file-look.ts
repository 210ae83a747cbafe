import type { IconName } from '../../../../kit/icon/icons';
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

const ICONS: ByExtension<IconName> = {
  image: 'png jpg jpeg gif webp svg ico bmp tiff avif',
  mic: 'mp3 wav ogg flac m4a aac opus',
  monitor: 'mp4 webm mov avi mkv m4v',
  book: 'pdf md markdown txt',
  settings: 'json yml yaml toml env',
};

const COLORS: ByExtension<string> = {
  '#3178c6': 'ts tsx',
  '#f1c40f': 'js jsx mjs cjs',
  '#e67e22': 'html htm vue svelte',
  '#3498db': 'css scss sass less',
  '#e84393': 'json yml yaml toml lock',
  '#2ecc71': 'md txt csv',
  '#9b59b6': 'png jpg jpeg gif svg webp ico',
  '#1abc9c': 'mp3 wav ogg flac m4a',
  '#e74c3c': 'mp4 webm mov avi mkv pdf',
  '#3572A5': 'py',
  '#dea584': 'rs',
  '#00ADD8': 'go',
  '#B07219': 'java kt',
  '#178600': 'cs',
  '#89e051': 'sh bash',
  '#e38c00': 'sql',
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

export const iconFor = (path: string): IconName => find(ICONS, path) ?? 'file';

/** The colour of a file's icon. */
export const iconColor = (path: string): string => find(COLORS, path) ?? '#95a5a6';
