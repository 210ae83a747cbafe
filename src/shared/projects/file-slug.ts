/** What a file or folder is called by default, after its title. */
export const specFileSlug = (title: string, kind: 'spec' | 'skill' | 'project'): string =>
  title
    .toLowerCase()
    .replace(/[^a-z0-9\s\-_.]/g, '')
    .trim()
    .replace(/\s+/g, '-')
    .replace(/-{2,}/g, '-')
    .slice(0, 64) || kind;

export const projectFolderSlug = (name: string): string => specFileSlug(name, 'project');
