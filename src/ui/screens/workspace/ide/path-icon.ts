/*
 * Picks an icon by the extension of a path, whatever its case, with `file` for those no group
 * lists.
 */
import type { IconName } from '../../../kit/icon/icons';

const ICONS: readonly { readonly extensions: readonly string[]; readonly icon: IconName }[] = [
  { extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'ico'], icon: 'image' },
  { extensions: ['json', 'yml', 'yaml', 'toml', 'env'], icon: 'settings' },
  { extensions: ['md', 'markdown', 'txt'], icon: 'book' },
];

/** How search results and the command palette draw a file. */
export function pathIcon(path: string): IconName {
  // `.env` gives `env`. Without a dot, `lastIndexOf` gives -1 and the whole path is compared.
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase();
  return ICONS.find(({ extensions }) => extensions.includes(extension))?.icon ?? 'file';
}
