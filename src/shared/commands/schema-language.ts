import type { z as Language } from 'zod';

/**
 * What the schemas of commands are written with. Windows load the same files for the names in them
 * and never check an input, so the library itself comes with whoever does.
 */
export let z: typeof Language;

export function writeSchemasWith(language: typeof Language): void {
  z = language;
}
