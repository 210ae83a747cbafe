/*
 * Picks the icon and color of a file from the extension in its name, with a grey file icon for
 * those not in the table.
 */
import type { IconName } from '../../../../kit/icon/icons';

interface FileLook {
  readonly extensions: readonly string[];
  readonly color: string;
  readonly icon: IconName;
}

const LOOKS: readonly FileLook[] = [
  { extensions: ['ts', 'js', 'tsx', 'jsx'], color: '#f1c40f', icon: 'code' },
  { extensions: ['html', 'htm'], color: '#e67e22', icon: 'globe' },
  { extensions: ['css', 'scss', 'sass', 'less'], color: '#3498db', icon: 'layout' },
  { extensions: ['json', 'yml', 'yaml', 'toml', 'lock'], color: '#e84393', icon: 'settings' },
  { extensions: ['md', 'txt', 'csv'], color: '#2ecc71', icon: 'file-text' },
  {
    extensions: ['png', 'jpg', 'jpeg', 'gif', 'svg', 'webp', 'ico'],
    color: '#9b59b6',
    icon: 'image',
  },
];
const OTHER = { color: '#95a5a6', icon: 'file' } as const;

/**
 * If an extension stood in two looks, the later one would win.
 */
const byExtension = new Map(
  LOOKS.flatMap((look) => look.extensions.map((extension) => [extension, look] as const)),
);

/** How the explorer draws a file. A name without a dot is its own extension. */
export function lookOf(name: string): Pick<FileLook, 'color' | 'icon'> {
  // Without a dot lastIndexOf gives -1, so the slice starts at 0: 'Makefile' is looked up as
  // 'makefile'. 'README.MD' gives 'md'.
  return byExtension.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase()) ?? OTHER;
}
