import { isAbsolute, posix, resolve, win32 } from 'node:path';
import { fileURLToPath } from 'node:url';

const SCHEME = 'orvane://';
const RELATIVE = /^\.\.?$|^\.\.?[\\/]/;

/**
 * The folder that a launch or a link asks to open. The first argument is the program itself, unless
 * it is a link. Bare paths count only where nothing else can stand among the arguments.
 */
export function parseWorkspacePath(
  args: readonly string[],
  folder = process.cwd(),
  { allowImplicitPath = true } = {},
): string | undefined {
  for (const [position, arg] of args.entries()) {
    if (arg.startsWith(SCHEME)) {
      const linked = folderOfLink(arg);
      if (linked) return resolve(folder, linked);
    } else if (position > 0 && allowImplicitPath && !arg.startsWith('-')) {
      if (arg.startsWith('file://')) return pathOfFileAddress(arg);
      if (RELATIVE.test(arg)) return resolve(folder, arg);
      if (isAbsolute(arg)) return arg;
    }
  }
  return undefined;
}

/** File managers name what they open by its address. */
function pathOfFileAddress(address: string): string | undefined {
  try {
    return fileURLToPath(address);
  } catch {
    return undefined;
  }
}

function folderOfLink(link: string): string | undefined {
  try {
    const { host, searchParams, pathname } = new URL(link);
    if (host && host !== 'open') return undefined;
    const named = searchParams.get('folder') ?? searchParams.get('path');
    if (named !== null) return named;
    const path = decodeURIComponent(pathname).replace(/^\/(?=[a-z]:[\\/])/i, '');
    return process.platform === 'win32' ? path.replace(/^\/+/, '') : path;
  } catch {
    return undefined;
  }
}

/** The link only asks to bring the application to the front. */
export function isFocusDeepLink(args: readonly string[]): boolean {
  return args.some(
    (arg) =>
      arg.startsWith(SCHEME) &&
      URL.canParse(arg) &&
      new URL(arg).host.toLowerCase() === 'signed-in',
  );
}

/** Whether the path is the application itself: its program, or anything inside its macOS bundle. */
export function isApplicationExecutablePath(
  candidate: string,
  executable: string,
  platform: NodeJS.Platform = process.platform,
): boolean {
  if (!candidate.trim() || !executable.trim()) return false;
  const { resolve: resolvePath, sep } = platform === 'win32' ? win32 : posix;
  const key = (path: string) => {
    const resolved = resolvePath(path);
    return platform === 'win32' ? resolved.toLowerCase() : resolved;
  };
  if (key(candidate) === key(executable)) return true;
  const bundle = /^(.+\.app)[\\/]Contents[\\/]MacOS[\\/][^\\/]+$/i.exec(executable)?.[1];
  return bundle !== undefined && `${key(candidate)}${sep}`.startsWith(`${key(bundle)}${sep}`);
}
