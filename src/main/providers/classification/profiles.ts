/*
 * Keeps the results of measuring models in a single settings entry, as JSON keyed by endpoint and
 * model. A measurement becomes a profile in createProfile, saveProfile writes it, and the lookups
 * read it back through one parsed copy. Lookups return a profile whatever its age; whether it
 * still holds is a separate question for isCurrentProfile, which needs the metadata of the runtime
 * as it is now. Addresses and model names are brought to one form before they become a key, so
 * different spellings find the same profile.
 */
import { createHash } from 'node:crypto';

import {
  isCodingVerified,
  isEmbeddingOnly,
  MODEL_CAPABILITY_SHORT_LABELS,
} from '#shared/ai/model-capabilities';
import { deriveCapabilities, labelsOf } from '#shared/ai/model-probes';
import type {
  CapabilityGrant,
  ModelCapability,
  ModelCapabilityProfile,
  ModelProbeCheck,
} from '#shared/records/provider';

import { safeParse } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

// What models were measured to be good for, as it is kept in the settings.

const CACHE_KEY = 'model.capability-profiles.v1';
/**
 * Raise it when the meaning of a profile changes: lookups by model then treat those stored under
 * another number as absent, and they are measured again.
 */
const SCHEMA_VERSION = 4;
const MAX_CACHED_PROFILES = 200;
/** Nobody tells when a hosted model changes. */
const REMOTE_PROFILE_TTL_MS = 30 * 86_400_000;

/** What a profile holds for: another build of the model, or of its runtime, is measured anew. */
export interface ModelRuntimeMetadata {
  readonly digest: string;
  readonly runtimeVersion: string;
}

/**
 * Serves as the digest of hosted models and also as the mark by which isCurrentProfile applies the
 * age limit.
 */
const REMOTE_DIGEST = 'remote';
export const REMOTE_METADATA: ModelRuntimeMetadata = {
  digest: REMOTE_DIGEST,
  runtimeVersion: REMOTE_DIGEST,
};

type Profiles = Readonly<Record<string, ModelCapabilityProfile>>;

/** The address without the slashes at its end. */
export function normalizeBaseUrl(baseUrl: string): string {
  const address = baseUrl.trim().replace(/\/+$/, '');
  if (!/^https?:\/\//i.test(address)) {
    throw new Error('Ollama Base URL must use http:// or https://.');
  }
  return address;
}

export function endpointFingerprint(baseUrl: string): string {
  // Normalizing first lets an address with and without a closing slash share a key. It also means
  // that this throws for an address without an http scheme.
  return createHash('sha256').update(normalizeBaseUrl(baseUrl)).digest('hex').slice(0, 20);
}

/** "llama3" is short for "llama3:latest". */
export function canonicalModel(model: string): string {
  const name = model.trim();
  // Only the part after the last slash is searched for a tag, as a colon before it may belong to a
  // port: "host:5000/llama3" becomes "host:5000/llama3:latest", while "team/llama3:8b" stays as it
  // is.
  return name.slice(name.lastIndexOf('/') + 1).includes(':') ? name : `${name}:latest`;
}

export function profileKey(baseUrl: string, model: string): string {
  return `${endpointFingerprint(baseUrl)}:${canonicalModel(model).toLowerCase()}`;
}

/** Looks up what is stored of the models at an address, of whatever age. */
export function profilesAt(baseUrl: string): (model: string) => ModelCapabilityProfile | undefined {
  let endpoint: string;
  try {
    endpoint = endpointFingerprint(baseUrl);
  } catch {
    // An address that can't be used has no profiles, so callers that list models get an empty
    // lookup instead of an error.
    return () => undefined;
  }
  // Read once for all lookups through the returned function, which therefore doesn't see profiles
  // saved later. Ask for a new one after a save.
  const profiles = readProfiles();
  return (model) => {
    const profile = profiles[`${endpoint}:${canonicalModel(model).toLowerCase()}`];
    return profile?.schemaVersion === SCHEMA_VERSION ? profile : undefined;
  };
}

export function capabilityProfileFor(
  baseUrl: string,
  model: string,
): ModelCapabilityProfile | undefined {
  return profilesAt(baseUrl)(model);
}

/** The models at an address that passed every build check. */
export function codingVerifiedModelsAt(baseUrl: string): string[] {
  // Unlike profilesAt, this throws on an address without an http scheme.
  const endpoint = endpointFingerprint(baseUrl);
  return Object.values(readProfiles())
    .filter((profile) => profile.endpointFingerprint === endpoint)
    .filter(({ capabilities }) => isCodingVerified(capabilities))
    .map(({ model }) => model);
}

export function isCurrentProfile(
  profile: ModelCapabilityProfile | undefined,
  { digest, runtimeVersion }: ModelRuntimeMetadata,
): profile is ModelCapabilityProfile {
  if (profile?.schemaVersion !== SCHEMA_VERSION) return false;
  // A local model is current for as long as both values match, however old the profile is.
  if (profile.modelDigest !== digest || profile.runtimeVersion !== runtimeVersion) return false;
  if (digest !== REMOTE_DIGEST) return true;
  // A date that can't be parsed gives NaN, which fails both comparisons, and one in the future
  // gives a negative age. Either way the model is measured again.
  const age = Date.now() - Date.parse(profile.classifiedAt);
  return age >= 0 && age < REMOTE_PROFILE_TTL_MS;
}

export interface Measurement {
  readonly baseUrl: string;
  readonly model: string;
  readonly metadata: ModelRuntimeMetadata;
  readonly declared: readonly ModelCapability[];
  /** None for a model without a chat. */
  readonly checks: readonly ModelProbeCheck[];
}

export function createProfile({
  baseUrl,
  model,
  metadata,
  declared,
  checks,
}: Measurement): ModelCapabilityProfile {
  const capabilities = deriveCapabilities(declared, checks);
  // The score is the share of the answered checks, not of all six: 5 of 6 gives 83, and 3 of 4
  // gives 75 when the edits went unanswered. No checks give 0 instead of a division by zero.
  const passed = checks.filter((check) => check.passed).length;
  return {
    schemaVersion: SCHEMA_VERSION,
    model,
    modelDigest: metadata.digest,
    runtimeVersion: metadata.runtimeVersion,
    endpointFingerprint: endpointFingerprint(baseUrl),
    classifiedAt: new Date().toISOString(),
    capabilities,
    checks,
    score: checks.length === 0 ? 0 : Math.round((passed / checks.length) * 100),
    recommendation: recommendationFor(capabilities, checks),
  };
}

/** Keeps the profile in place of an older one of the same model; the oldest of all go. */
export function saveProfile(baseUrl: string, profile: ModelCapabilityProfile): void {
  // Copies into a new object, because readProfiles hands out the shared parsed one.
  const profiles = { ...readProfiles(), [profileKey(baseUrl, profile.model)]: profile };
  // Dates written by toISOString sort as text in order of time, so the newest come first and the
  // cut drops the oldest.
  const latest = Object.entries(profiles)
    .toSorted(([, one], [, other]) => (one.classifiedAt < other.classifiedAt ? 1 : -1))
    .slice(0, MAX_CACHED_PROFILES);
  settingsRepo.set(CACHE_KEY, JSON.stringify(Object.fromEntries(latest)));
}

/** Lists of agents look up every model, so the text is parsed once. */
let parsed: { readonly text: string; readonly profiles: Profiles } = { text: '{}', profiles: {} };

function readProfiles(): Profiles {
  const text = settingsRepo.get(CACHE_KEY) ?? '{}';
  // Comparing the text spares saveProfile from resetting this copy: once the stored text differs,
  // the next read parses it. Text that doesn't hold an object counts as no profiles.
  if (text !== parsed.text) {
    const profiles = safeParse<Profiles | null>(text, null);
    parsed = { text, profiles: typeof profiles === 'object' && profiles ? profiles : {} };
  }
  return parsed.profiles;
}

function recommendationFor(
  capabilities: readonly CapabilityGrant[],
  checks: readonly ModelProbeCheck[],
): string {
  if (checks.length === 0) {
    return isEmbeddingOnly(capabilities.map(({ capability }) => capability))
      ? 'Embedding model — used for knowledge search and retrieval, not for chat or builds.'
      : 'Not measured yet.';
  }
  const verified = capabilities
    .filter(({ status }) => status === 'verified')
    .map(({ capability }) => MODEL_CAPABILITY_SHORT_LABELS[capability])
    .join(', ');
  const good = verified ? `Verified for ${verified}. ` : '';
  if (isCodingVerified(capabilities)) return `${good}Ready to run autonomous project builds.`;
  // An unanswered check isn't in the list at all, so this can be empty although Coding isn't
  // verified. The reason then speaks of missing answers.
  const failed = checks.filter(({ passed }) => !passed).map(({ id }) => id);
  const reason = failed.length > 0 ? `it did not pass ${labelsOf(failed)}` : CHECKS_UNANSWERED;
  return `${good}Not verified for Coding, so it cannot run autonomous builds — ${reason}.`;
}

/**
 * Ends without a full stop, as the sentence that takes it in adds one.
 */
const CHECKS_UNANSWERED = 'it did not answer every check. Measure it again';
