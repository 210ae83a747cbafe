/*
 * Checks a capsule in a fixed order: first the JSON, then the schema version, then the checksum,
 * and last the lists from which the summary is made. The first step that fails settles the result,
 * with one error. Pasted text should enter through verifyCapsuleText, which turns what
 * verifyCapsuleIntegrity throws into an invalid result.
 */
import { capsuleChecksum } from '#shared/projects/capsule-checksum';

import { failureText } from '../../../../services/failure-text';

export interface CapsuleValidation {
  readonly valid: boolean;
  /** Its checksum does not fit. */
  readonly tampered: boolean;
  readonly errors: readonly string[];
  /** Of a valid capsule. */
  readonly manifestSummary?: {
    readonly projectName: string;
    readonly specsCount: number;
    readonly filesCount: number;
    /** No evidence tells of a failure. */
    readonly allVerified: boolean;
  };
}

/** Compares a text that somebody pasted with the checksum that stands in it. */
export function verifyCapsuleText(text: string): CapsuleValidation {
  try {
    // Inside the try as a whole, so a missing list is reported by the catch as well.
    return verifyCapsuleIntegrity(JSON.parse(text));
  } catch (error) {
    return invalid(`Invalid JSON format: ${failureText(error, 'it cannot be read')}`);
  }
}

/** Fails when the capsule fits its checksum and has no manifest all the same. */
export function verifyCapsuleIntegrity(capsule: unknown): CapsuleValidation {
  if (!isRecord(capsule) || capsule['schemaVersion'] !== '1.0.0') {
    return invalid('Invalid or unsupported capsule schema version.');
  }
  // A capsule without a checksum ends here too, and counts as tampered.
  if (capsule['integrityChecksum'] !== capsuleChecksum(capsule)) {
    const mismatch =
      'Checksum mismatch: this capsule does not match its own checksum, so it has been modified or corrupted since export.';
    return { ...invalid(mismatch), tampered: true };
  }
  // With no evidence at all allVerified is true, since every holds for an empty list; one entry
  // without a truthy passed makes it false.
  const evidence = listIn(capsule, 'verificationEvidence');
  return {
    valid: true,
    tampered: false,
    errors: [],
    manifestSummary: {
      projectName: String(capsule['projectName']),
      specsCount: listIn(capsule, 'specManifest').length,
      filesCount: listIn(capsule, 'fileChangeLedger').length,
      allVerified: evidence.every((entry) => isRecord(entry) && Boolean(entry['passed'])),
    },
  };
}

const invalid = (error: string): CapsuleValidation => ({
  valid: false,
  tampered: false,
  errors: [error],
});

/**
 * Null and arrays have the type 'object' as well, so both are ruled out by name.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function listIn(capsule: Record<string, unknown>, name: string): readonly unknown[] {
  const list = capsule[name];
  // Throws so that a missing list can't pass for an empty one and show a count of 0.
  if (!Array.isArray(list)) throw new Error(`"${name}" is no list`);
  return list;
}
