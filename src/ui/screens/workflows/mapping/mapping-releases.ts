import type { MappingRule, MappingSchema } from '#shared/steps/data/mapping-rules';
import { isRecord } from '#shared/workflow/json-value';

export const SCHEMA_MODES = ['off', 'warn', 'strict'] as const;
export type SchemaMode = (typeof SCHEMA_MODES)[number];

/** Which rules a mapping has, and what they expect of their source. */
export interface MappingSettings {
  readonly rules: readonly MappingRule[];
  readonly sourceExpression: string;
  readonly sourceSchema: MappingSchema | null;
  readonly schemaMode: SchemaMode;
}

/** A version of a mapping that was saved under a number. It holds none of the data it was tried on. */
export interface MappingRelease extends MappingSettings {
  readonly version: string;
  /** Tells these settings from all others. */
  readonly signature: string;
  /** In ISO 8601. */
  readonly createdAt: string;
}

const MOST_RELEASES = 20;

/** The releases that a step's metadata holds, newest first. */
export function releasesOf(stored: unknown): MappingRelease[] {
  return Array.isArray(stored) ? stored.filter(isRelease).slice(0, MOST_RELEASES) : [];
}

function isRelease(value: unknown): value is MappingRelease {
  if (!isRecord(value)) return false;
  const { version, signature, createdAt, rules } = value;
  return (
    typeof version === 'string' &&
    typeof signature === 'string' &&
    typeof createdAt === 'string' &&
    !Number.isNaN(Date.parse(createdAt)) &&
    Array.isArray(rules)
  );
}

export const withRelease = (releases: readonly MappingRelease[], release: MappingRelease) =>
  [release, ...releases].slice(0, MOST_RELEASES);

/** 1.4.10 after 1.4.9, and 1.0.0 after anything that is no version. */
export function nextPatch(version: string): string {
  const [, stem, patch] = /^(\d+\.\d+\.)(\d+)$/.exec(version) ?? [];
  return stem ? `${stem}${BigInt(patch ?? 0) + 1n}` : '1.0.0';
}
