import type { IconName } from './icons';

interface FileLook {
  readonly icon: IconName;
  readonly color: string;
}

/** Icon, colour, and the endings of the names that have them. */
const LOOKS: readonly (readonly [IconName, string, string])[] = [
  ['code', '#3178c6', 'ts tsx'],
  ['code', '#f1c40f', 'js jsx mjs cjs'],
  ['code', '#3572a5', 'py'],
  ['code', '#dea584', 'rs'],
  ['code', '#00add8', 'go'],
  ['code', '#b07219', 'java kt'],
  ['code', '#178600', 'cs'],
  ['code', '#e38c00', 'sql'],
  ['terminal', '#89e051', 'sh bash'],
  ['globe', '#e67e22', 'html htm vue svelte'],
  ['layout', '#3498db', 'css scss sass less'],
  ['settings', '#e84393', 'json yml yaml toml lock env'],
  ['file-text', '#2ecc71', 'md markdown txt csv'],
  ['book', '#e74c3c', 'pdf'],
  ['image', '#9b59b6', 'png jpg jpeg gif svg webp ico bmp tiff avif'],
  ['mic', '#1abc9c', 'mp3 wav ogg flac m4a aac opus'],
  ['monitor', '#e74c3c', 'mp4 webm mov avi mkv m4v'],
  ['logs', '#95a5a6', 'log'],
];

const OTHER: FileLook = { icon: 'file', color: '#95a5a6' };

const byEnding = new Map(
  LOOKS.flatMap(([icon, color, endings]) =>
    endings.split(' ').map((ending) => [ending, { icon, color }] as const),
  ),
);

/** How a file looks wherever it is listed. A name without a dot is its own ending. */
export function fileLook(path: string): FileLook {
  const name = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
  return byEnding.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? OTHER;
}
