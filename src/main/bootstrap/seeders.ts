import { createLogger } from '../core/logger';
import { settingsRepo } from '../database/repos/settings-repo';

const logger = createLogger('seed');

/** One set of built-in records. */
export interface Seeder {
  /** As the user knows it, such as "Code Format". */
  readonly name: string;
  /** Where the version that a profile holds is kept, such as "seed.codeFormatVersion". */
  readonly versionKey: string;
  /** Any other stored version, a newer one too, makes the set due. */
  readonly version: string;
  /** Builds and stores the set under its fixed ids, and says what it stored. */
  write(): string;
}

/**
 * Writes a set that is due. Its version is stored after its last record, so that a set that failed
 * half-way is written again at the next start.
 */
export function seed({ name, versionKey, version, write }: Seeder): void {
  if (settingsRepo.get(versionKey) === version) return;
  try {
    const done = write();
    settingsRepo.set(versionKey, version);
    logger.info(done);
  } catch (error) {
    logger.warn(`Could not seed the ${name} app`, { error });
  }
}
