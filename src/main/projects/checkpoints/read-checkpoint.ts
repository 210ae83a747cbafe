/*
 * Turns a stored row into a checkpoint by parsing its five JSON columns together and laying the
 * results over the plain ones. Broken JSON and a wrong shape end the same way, as a corrupt
 * checkpoint with empty lists, so a caller gets no half-read one.
 */
import { z } from 'zod';

import type { CheckpointRow } from './checkpoint-rows';
import type { SpecCheckpoint } from './spec-checkpoint';

const MAX_PLAN = 100;

const texts = z.array(z.unknown()).transform((items) => items.map(String));

/**
 * Only the continuation's fields and sizeBytes have fallbacks. A manifest entry without a
 * fingerprint fails the whole parse, since files could not be compared without it.
 */
const storedJson = z.object({
  continuation: z
    .object({ summary: z.string().catch(''), remainingPlan: texts.catch([]) })
    .transform(({ summary, remainingPlan }) => ({
      continuationSummary: summary,
      remainingPlan: remainingPlan.slice(0, MAX_PLAN),
    })),
  completedActionIds: texts,
  touchedPaths: texts,
  manifest: z.array(
    z.object({ path: z.string(), sizeBytes: z.number().catch(0), fingerprint: z.string() }),
  ),
  provenance: z.record(z.string(), z.unknown()),
});

/** The checkpoint of a row. One that cannot be read says so, and holds nothing to go on from. */
export function readCheckpoint(row: CheckpointRow): SpecCheckpoint {
  const {
    continuationJson,
    completedActionIdsJson,
    touchedPathsJson,
    manifestJson,
    identityJson,
    ...plain
  } = row;
  try {
    const { continuation, ...lists } = storedJson.parse({
      continuation: JSON.parse(continuationJson),
      completedActionIds: JSON.parse(completedActionIdsJson),
      touchedPaths: JSON.parse(touchedPathsJson),
      manifest: JSON.parse(manifestJson),
      provenance: JSON.parse(identityJson),
    });
    return { ...plain, ...continuation, ...lists };
  } catch {
    // The status comes after the plain columns so that it replaces the stored one.
    return {
      ...plain,
      status: 'corrupt',
      continuationSummary: 'Checkpoint data is incomplete or corrupt.',
      remainingPlan: [],
      completedActionIds: [],
      touchedPaths: [],
      manifest: [],
      verificationState: 'failed',
      provenance: {},
    };
  }
}
