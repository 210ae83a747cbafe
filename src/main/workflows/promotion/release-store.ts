import {
  type PromotionArtifact,
  RELEASE_STAGES,
  type WorkflowRelease,
} from '#shared/workflow/promotion/release';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { sha256 } from '../../core/crypto';
import { settingsRepo } from '../../database/repos/settings-repo';
import { type PromotionPackage, stableHash } from './promotion-package';

const SETTING = 'workflow.promotion.releases.v1';
/** Of development and test together. Those of production stay for good. */
const MAX_EARLY_RELEASES = 50;

/** A release with what it holds. */
export interface StoredRelease extends WorkflowRelease {
  readonly package: PromotionPackage;
  readonly artifacts: readonly PromotionArtifact[];
}

/** The hash of the list as it was last found in order: many seals take long to check. */
let checkedList: string | undefined;

/**
 * All releases, newest first. It fails when a production release is no longer what was sealed, and
 * when the list cannot be read: the next promotion would replace it.
 */
export function readReleases(): readonly StoredRelease[] {
  const text = settingsRepo.get(SETTING);
  if (text === undefined) return [];
  const stored = parseJson(text);
  if (!Array.isArray(stored)) {
    throw new Error(
      'Workflow release history is unreadable. Promotion is blocked until it is repaired.',
    );
  }
  if (stored.some((entry) => entry?.environment === 'production' && !isRelease(entry))) {
    throw new Error('A stored production release failed structural integrity validation.');
  }
  const valid = stored.filter(isRelease);
  const hash = sha256(text);
  const releases = bounded(valid.map((entry) => checked(entry, hash === checkedList)));
  const isUnsealed = valid.some((entry) => isProduction(entry) && !entry.integritySeal);
  if (isUnsealed || releases.length < valid.length) writeReleases(releases);
  else checkedList = hash;
  return releases;
}

export function addRelease(release: StoredRelease): void {
  writeReleases(bounded([release, ...readReleases()]));
}

function writeReleases(releases: readonly StoredRelease[]): void {
  const text = JSON.stringify(releases);
  settingsRepo.set(SETTING, text);
  checkedList = sha256(text);
}

/** The release as it may be stored: nothing can change one of production without being noticed. */
export function sealed(release: StoredRelease): StoredRelease {
  if (!isProduction(release)) return { ...release, immutable: false, integritySeal: null };
  const final = { ...release, immutable: true };
  return { ...final, integritySeal: sealOf(final) };
}

function checked(entry: StoredRelease, isKnown: boolean): StoredRelease {
  if (!isProduction(entry) || !entry.integritySeal) return sealed(entry);
  if (isKnown || entry.integritySeal === sealOf(entry)) return entry;
  throw new Error(`Production release integrity check failed: ${entry.id}.`);
}

const sealOf = (release: StoredRelease): string =>
  stableHash({ ...release, integritySeal: undefined });

const isProduction = ({ environment }: StoredRelease): boolean => environment === 'production';

function bounded(releases: readonly StoredRelease[]): StoredRelease[] {
  let early = 0;
  return releases
    .toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
    .filter((release) => isProduction(release) || ++early <= MAX_EARLY_RELEASES);
}

function isRelease(entry: unknown): entry is StoredRelease {
  return (
    isRecord(entry) &&
    [entry.id, entry.workflowId, entry.fingerprint].every((text) => typeof text === 'string') &&
    RELEASE_STAGES.some((stage) => stage === entry.environment) &&
    Array.isArray(entry.artifacts) &&
    isRecord(entry.package)
  );
}
