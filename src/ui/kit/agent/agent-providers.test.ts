/*
 * Checks how measurements, classifications and build history decide which agent and model count as
 * fit for coding. The agents come from a fixture that has the provider name OLLAMA, which needs no
 * key, so readiness here depends on the models alone.
 */
import type { CapabilityGrant } from '#shared/records/provider';

import { agent } from './agent.fixture';
import {
  effectiveProviderFor,
  modelCapabilityProfileOf,
  providerModelCodingVerified,
  providerNeedsMeasuring,
  providerReadyForCoding,
} from './agent-providers';

/** A measurement in which coding came out as given. */
const measured = (status: CapabilityGrant['status']) => ({
  schemaVersion: 1,
  model: '',
  modelDigest: '',
  runtimeVersion: '',
  endpointFingerprint: '',
  classifiedAt: '',
  capabilities: [{ capability: 'coding' as const, status, detail: '' }],
  checks: [],
  score: 0,
  recommendation: '',
});

// The default is b, so the general measurement answers for it, even with spaces around the name.
// Model c has its own, and a gets none rather than borrowing that of b.
it('takes the measurement of the agent for its default model only', () => {
  const own = measured('failed');
  const general = measured('verified');
  const provider = agent({
    model: 'b',
    models: ['a', 'b', 'c'],
    capabilityProfile: general,
    modelCapabilityProfiles: { c: own },
  });
  const profiles = [' b ', 'c', 'a', '', null].map((name) =>
    modelCapabilityProfileOf(provider, name),
  );
  expect(profiles).toEqual([general, own, undefined, undefined, undefined]);
  expect(providerModelCodingVerified(provider)).toBe(true);
  expect(providerModelCodingVerified(provider, 'c')).toBe(false);
});

// Only the first agent waits: the second is managed by an organization, the third already has a
// result, though a failed one, and the last has no model to measure.
it.each([
  [{ models: ['a'] }, true],
  [{ models: ['a'], managedByOrganization: true }, false],
  [{ models: ['a'], capabilityProfile: measured('failed') }, false],
  [{ models: [] }, false],
])('knows of %j whether it waits to be measured: %s', (given, needsIt) => {
  expect(providerNeedsMeasuring(agent(given))).toBe(needsIt);
});

it('takes an agent for coding once any of its models was classified for it', () => {
  const modelClassifications = { b: ['coding' as const] };
  expect(providerReadyForCoding(agent({ models: ['a', 'b'], modelClassifications }))).toBe(true);
  // The classification of b does not count for an agent that doesn't list b.
  expect(providerReadyForCoding(agent({ models: ['a'], modelClassifications }))).toBe(false);
});

it('lets "Auto" stand for the active agent, or for the fittest one where builds are known', () => {
  const untried = agent({ id: 'untried', models: ['a'], active: true });
  const proven = agent({ id: 'proven', models: ['b'] });
  const history = [{ model: 'b', completed: 1, modelFailures: 0 }];
  expect(effectiveProviderFor([proven, untried], null)?.id).toBe('untried');
  expect(effectiveProviderFor([proven, untried], history)?.id).toBe('proven');
  // An empty history still sorts, but tells nothing against the active agent, which therefore
  // stays first. Null skips the sorting altogether.
  expect(effectiveProviderFor([proven, untried], [])?.id).toBe('untried');
  expect(effectiveProviderFor([], history)).toBeUndefined();
});
