import { lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { homedir, userInfo } from 'node:os';
import { basename, dirname, extname, isAbsolute, join, relative } from 'node:path';

/** A trash folder, and the folder that the paths it records start from; none means full paths. */
interface Trash {
  readonly folder: string;
  readonly pathsFrom?: string;
}

/**
 * Moves a file to the trash of the disk it lies on, as all desktops on Linux do it: `files` holds
 * what was thrown away, `info` where each came from.
 */
export async function moveToFreedesktopTrash(path: string): Promise<void> {
  const device = (await lstat(dirname(path))).dev;
  await lstat(path);
  const trash = (await homeTrash(device)) ?? (await diskTrash(path, device));
  const files = join(trash.folder, 'files');
  const info = join(trash.folder, 'info');
  await mkdir(files, { recursive: true, mode: 0o700 });
  await mkdir(info, { recursive: true, mode: 0o700 });

  const { name, record } = await reserveName(trash, path);
  try {
    await rename(path, join(files, name));
  } catch (failure) {
    await rm(record, { force: true });
    throw failure;
  }
}

/** The trash in the home folder, when it lies on the same disk. */
async function homeTrash(device: number): Promise<Trash | undefined> {
  const data = process.env.XDG_DATA_HOME;
  const folder = join(data && isAbsolute(data) ? data : join(homedir(), '.local/share'), 'Trash');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return (await lstat(folder)).dev === device ? { folder } : undefined;
}

/** The trash at the top of another disk: the shared one where an administrator made it, else our own. */
async function diskTrash(path: string, device: number): Promise<Trash> {
  let top = dirname(path);
  while (dirname(top) !== top && (await lstat(dirname(top))).dev === device) top = dirname(top);

  const { uid } = userInfo();
  const shared = await lstat(join(top, '.Trash')).catch(() => undefined);
  const isSafe = shared?.isDirectory() && (shared.mode & 0o1000) !== 0;
  const candidates = [
    ...(isSafe ? [join(top, '.Trash', `${uid}`)] : []),
    join(top, `.Trash-${uid}`),
  ];
  for (const folder of candidates) {
    if (await isOwnFolder(folder, uid)) return { folder, pathsFrom: top };
  }
  throw new Error(`the disk at ${top} has no trash folder, and none can be made there.`);
}

/** Makes the folder where it is missing. One that is a link, or another user's, is not to be trusted. */
async function isOwnFolder(folder: string, uid: number): Promise<boolean> {
  await mkdir(folder, { mode: 0o700 }).catch(() => undefined);
  const stats = await lstat(folder).catch(() => undefined);
  return stats !== undefined && stats.isDirectory() && stats.uid === uid;
}

/** Writes the record of a file under the first free name; creating it reserves the name. */
async function reserveName(trash: Trash, path: string): Promise<{ name: string; record: string }> {
  const origin = trash.pathsFrom === undefined ? path : relative(trash.pathsFrom, path);
  const text = [
    '[Trash Info]',
    `Path=${origin.split('/').map(encodeURIComponent).join('/')}`,
    `DeletionDate=${localTime(new Date())}`,
    '',
  ].join('\n');
  const ending = extname(path);
  const stem = basename(path, ending);
  for (let number = 1; ; number++) {
    const name = number === 1 ? stem + ending : `${stem} ${number}${ending}`;
    const record = join(trash.folder, 'info', `${name}.trashinfo`);
    const taken = await lstat(join(trash.folder, 'files', name)).then(
      () => true,
      () => false,
    );
    if (taken) continue;
    try {
      await writeFile(record, text, { flag: 'wx', mode: 0o600 });
      return { name, record };
    } catch (failure) {
      if (!(failure instanceof Error && 'code' in failure && failure.code === 'EEXIST'))
        throw failure;
    }
  }
}

/** The user's own time as "2027-01-31T23:59:59". */
function localTime(date: Date): string {
  const shifted = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return shifted.toISOString().slice(0, 19);
}
