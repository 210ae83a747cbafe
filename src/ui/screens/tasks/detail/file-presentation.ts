import type { IconName } from '../../../kit/icon/icons';

interface FileLook {
  readonly icon: IconName;
  /** The name of a colour of the theme. */
  readonly color: string;
}

const picture: FileLook = { icon: 'image', color: 'primary' };
const data: FileLook = { icon: 'code-block', color: 'warning' };
const text: FileLook = { icon: 'file-text', color: 'info' };
const script: FileLook = { icon: 'code', color: 'primary' };
const other: FileLook = { icon: 'file', color: 'text-muted' };

const LOOKS = new Map<string, FileLook>([
  ...['png', 'jpg', 'jpeg', 'gif', 'webp', 'ico'].map((name) => [name, picture] as const),
  ...['json', 'yml', 'yaml', 'toml'].map((name) => [name, data] as const),
  ...['md', 'markdown', 'txt'].map((name) => [name, text] as const),
  ...['ts', 'js', 'tsx', 'jsx'].map((name) => [name, script] as const),
  ['log', { icon: 'logs', color: 'text-muted' }],
]);

/** How a file looks in a list, by the ending of its name. */
export function fileLook(path: string): FileLook {
  return LOOKS.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? other;
}
