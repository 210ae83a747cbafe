/*
 * Unpacks skill archives for the import and packs a skill for export. Both directions share the
 * same limits, so that an export does not grow past what an import accepts. Unpacking handles one
 * entry at a time and checks its place and size while writing. A failure leaves the files written
 * so far, and the caller has to remove the folder.
 */
import { createWriteStream } from 'node:fs';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { openPromise } from 'yauzl';

import { SKILL_FILE } from '#shared/skills/skill-file';
import type { SkillDetail } from '#shared/skills/skill-summary';

import { resolveWithin } from '../security/path-guard';
import { bundledFiles } from './read-skill';
import { SkillError } from './skill-error';

/** Of an archive, and of what is in it. */
export const MAX_IMPORT_BYTES = 50 * 1024 * 1024;
/** Empty files cost no bytes. */
export const MAX_IMPORT_FILES = 10_000;

/**
 * The three execute bits: owner, group and others.
 */
const MAY_RUN = 0o111;

/** Unpacks an archive into a folder, and stops where it grows too large. */
export async function unpackSkills(archive: string, folder: string): Promise<void> {
  // Names come as bytes: each is judged here, by what it would write.
  const zip = await openPromise(archive, { decodeStrings: false, lazyEntries: true });
  try {
    // Both counts run over the whole archive, not over one entry.
    let unpacked = 0;
    let files = 0;
    for await (const entry of zip.eachEntry()) {
      const name = Buffer.from(entry.fileName).toString();
      const path = placeOf(folder, name);
      // Folders count as well, since they cost work but no bytes.
      files++;
      if (files > MAX_IMPORT_FILES) throw tooManyFiles();
      // A ZIP has no other sign for a folder than the slash at the end of its name.
      if (/[\\/]$/.test(name)) {
        await mkdir(path, { recursive: true });
        continue;
      }
      await mkdir(dirname(path), { recursive: true });
      // Counts the bytes that really come out, whatever size the archive states. The error passes
      // through the pipeline, which closes the file and ends the loop.
      const limit = new Transform({
        transform(chunk: Buffer, _encoding, done) {
          unpacked += chunk.length;
          if (unpacked <= MAX_IMPORT_BYTES) done(null, chunk);
          else {
            done(new SkillError('This archive expands to more than 50 MB and was not imported.'));
          }
        },
      });
      // The upper 16 bits hold the Unix mode. For 0o100755 the mask leaves 0o111, so the file
      // becomes 0o755; with 0o100644 it leaves 0 and gives 0o644. Other bits of the mode are not
      // taken over.
      const mayRun = ((entry.externalFileAttributes >>> 16) & MAY_RUN) !== 0;
      const mode = mayRun ? 0o755 : 0o644;
      await pipeline(
        await zip.openReadStreamPromise(entry),
        limit,
        createWriteStream(path, { mode }),
      );
    }
  } finally {
    zip.close();
  }
}

export const tooManyFiles = () =>
  new SkillError(`This holds more than ${MAX_IMPORT_FILES} files and was not imported.`);

/**
 * Any failure to resolve the name refuses the whole archive, not just the entry.
 */
function placeOf(folder: string, name: string): string {
  try {
    return resolveWithin(folder, name);
  } catch {
    throw new SkillError(
      'The archive contains a path outside its own folder and was not imported.',
    );
  }
}

/** A ZIP archive with one folder, which has the skill's name. */
export async function packSkill({ name, dir }: SkillDetail): Promise<Uint8Array> {
  // Of all files: those that are listed may be fewer.
  const files = bundledFiles(dir, MAX_IMPORT_FILES);
  // The list is cut at the limit, so this length means "that many or more". With SKILL.md on top
  // it would be at least 10,001 files, one too many for the import.
  if (files.length === MAX_IMPORT_FILES) {
    throw new SkillError(
      `This skill has ${MAX_IMPORT_FILES} files or more, which is more than can be imported again.`,
    );
  }
  const { default: Archive } = await import('jszip');
  const zip = new Archive();
  let size = 0;
  // `bundledFiles` leaves SKILL.md out, so it is added here.
  for (const path of [SKILL_FILE, ...files]) {
    const file = join(dir, path);
    const { mode, size: bytes } = await stat(file);
    size += bytes;
    if (size > MAX_IMPORT_BYTES) {
      throw new SkillError(
        'This skill is larger than 50 MB, which is more than can be imported again. Take large files out of its folder first.',
      );
    }
    zip.file(`${name}/${path}`, await readFile(file), { unixPermissions: mode });
  }
  // Permissions are only written for the platform UNIX. Without it, a script would lose its right
  // to run.
  return zip.generateAsync({ type: 'uint8array', compression: 'DEFLATE', platform: 'UNIX' });
}
