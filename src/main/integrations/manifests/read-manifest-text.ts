import { messageOf } from '#shared/errors';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

import { sha256 } from '../../core/crypto';
import { type CompiledConnector, compileConnectorManifest } from './compile-connector-manifest';

const MAX_MANIFEST_BYTES = 512 * 1024;

export interface ReadManifest extends CompiledConnector {
  /** Of the text, to the last blank. */
  readonly digest: string;
}

interface ReadOptions {
  /** For the author, who can mend it. */
  readonly saysWhy?: boolean;
}

/** Fails with a sentence, or with all that is wrong with the manifest. */
export const readManifestText = (text: string, options?: ReadOptions): ReadManifest => ({
  digest: sha256(text),
  ...compileConnectorManifest(parseManifestText(text, options)),
});

/** The JSON of a manifest that nobody has checked yet. */
export function parseManifestText(text: string, { saysWhy = false }: ReadOptions = {}): JsonRecord {
  if (Buffer.byteLength(text) > MAX_MANIFEST_BYTES) {
    throw new Error('Connector manifest exceeds the 512 KB limit.');
  }
  const refuse = (reason: string): never => {
    throw new Error(`Connector manifest must be valid JSON${saysWhy ? `: ${reason}` : '.'}`);
  };
  let manifest: unknown;
  try {
    manifest = JSON.parse(text);
  } catch (error) {
    refuse(messageOf(error));
  }
  return isRecord(manifest) ? manifest : refuse('root must be an object');
}
