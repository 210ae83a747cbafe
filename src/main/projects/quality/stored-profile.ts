/*
 * Keeps the quality profile of a project as JSON in one row, with the fingerprint and review time
 * repeated in columns beside it.
 */
import type { ProjectQualityProfile } from '#shared/projects/quality-gates';

import { getDb, now, safeParse, withTransaction } from '../../database/client';
import { projectQualityProfiles } from '../../database/schema/project-assurance';

export function storedProfile(projectId: string): ProjectQualityProfile | null {
  const row = getDb().one(projectQualityProfiles, { projectId });
  // No row gives null.
  return safeParse<ProjectQualityProfile | null>(row?.profileJson, null);
}

export function storeProfile(profile: ProjectQualityProfile): ProjectQualityProfile {
  const { projectId, fingerprint, reviewedAt } = profile;
  const updatedAt = now();
  const values = { profileJson: JSON.stringify(profile), fingerprint, reviewedAt, updatedAt };
  withTransaction(() => {
    const db = getDb();
    // No updated row means the project has none yet. The transaction keeps update and insert
    // together, and an update leaves `createdAt` as it was.
    if (db.update(projectQualityProfiles, { projectId }, values) === 0) {
      db.insert(projectQualityProfiles, { projectId, ...values, createdAt: updatedAt });
    }
  });
  return profile;
}
