/*
 * Puts a file or folder into the trash of the running system. The path is made absolute, the mover
 * for the platform is looked up, and a failure comes back as one error that names the item, with
 * the first error as its cause.
 */
import { basename, resolve } from 'node:path';

import { messageOf } from '#shared/errors';

import { moveToFreedesktopTrash } from './freedesktop-trash';
import { runPowerShell, runProgram } from './run-program';

/** Deletes for good where there is no recycle bin, so only fixed disks, which have one, are let in. */
const windowsScript = `
  Add-Type -AssemblyName Microsoft.VisualBasic;
  $path = $env:ORVANE_TARGET;
  $root = [IO.Path]::GetPathRoot($path);
  if ($root.StartsWith('\\\\') -or ([IO.DriveInfo]$root).DriveType -ne 'Fixed') { throw 'This drive has no recycle bin.' };
  $kind = if (Test-Path -LiteralPath $path -PathType Container) { 'DeleteDirectory' } else { 'DeleteFile' };
  [Microsoft.VisualBasic.FileIO.FileSystem]::$kind($path, 'OnlyErrorDialogs', 'SendToRecycleBin', 'ThrowException')`;

/**
 * The path arrives as an argument of run and not as part of the script, so quotes in a name need
 * no escaping.
 */
const macScript = `function run([path]) {
  ObjC.import('Foundation');
  const error = $();
  const files = $.NSFileManager.defaultManager;
  if (!files.trashItemAtURLResultingItemURLError($.NSURL.fileURLWithPath(path), null, error)) {
    throw new Error(ObjC.unwrap(error.localizedDescription));
  }
}`;

/**
 * Platforms without an entry, such as linux, fall to moveToFreedesktopTrash.
 */
const trashes: Partial<Record<NodeJS.Platform, (path: string) => Promise<unknown>>> = {
  darwin: (path) => runProgram('osascript', ['-l', 'JavaScript', '-e', macScript, path]),
  win32: (path) => runPowerShell(windowsScript, path),
};

/** Moves a file or folder to the trash, and never deletes it. */
export async function moveToTrash(path: string): Promise<void> {
  // The Windows script takes the drive from the path, which a relative one lacks.
  const target = resolve(path);
  try {
    await (trashes[process.platform] ?? moveToFreedesktopTrash)(target);
  } catch (cause) {
    const reason = messageOf(cause);
    throw new Error(`"${basename(target)}" could not be moved to the trash: ${reason}`, { cause });
  }
}
