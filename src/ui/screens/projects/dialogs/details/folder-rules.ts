import type { ProjectFolderInspection } from '#shared/projects/project-folder';

/** What the folder of a new project is good for. */
export type FolderVerdict =
  /** "empty" is there and has no files; "new" is made with the project. */
  | { readonly kind: 'checking' | 'empty' | 'new' }
  | { readonly kind: 'blocked'; readonly message: string }
  | { readonly kind: 'adopt'; readonly hasSpecs: boolean };

export function folderVerdict(found: ProjectFolderInspection | undefined): FolderVerdict {
  if (!found) return { kind: 'checking' };
  if (found.exists && !found.isDirectory) {
    const message = 'A file with this name already exists here. Choose another folder name.';
    return { kind: 'blocked', message };
  }
  if (found.projectName !== null) {
    const message = `This folder already belongs to the project “${found.projectName}”.`;
    return { kind: 'blocked', message };
  }
  if (!found.exists) return { kind: 'new' };
  return found.empty ? { kind: 'empty' } : { kind: 'adopt', hasSpecs: found.hasSpecs };
}

/** An empty text when one of both is missing. */
export function joinPath(location: string, name: string): string {
  const [parent, child] = [location.trim(), name.trim()];
  if (!parent || !child) return '';
  const separator = separatorOf(parent);
  return parent.endsWith(separator) ? parent + child : parent + separator + child;
}

export function splitPath(path: string): { readonly parent: string; readonly name: string } {
  const separator = separatorOf(path);
  const whole = path.length > 1 && path.endsWith(separator) ? path.slice(0, -1) : path;
  const end = whole.lastIndexOf(separator);
  const name = whole.slice(end + 1);
  const parent = whole.slice(0, end);
  // The top folder keeps its separator: "/" and "C:\".
  return { parent: /^([a-z]:)?$/i.test(parent) ? parent + separator : parent, name };
}

/** A path of Windows begins with a drive or with two backslashes. */
const separatorOf = (path: string): string => (/^([a-z]:|\\\\)/i.test(path) ? '\\' : '/');
