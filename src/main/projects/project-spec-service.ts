import { projectBuild } from './build/project-build';
import { activeBuildCount, isRunning } from './build-registry';
import { readinessRepairs } from './planning/readiness-repairs';
import { specDocuments } from './specs/spec-documents';

/** The specs of projects, and what is built from them. */
export const projectSpecService = {
  ...specDocuments,
  ...readinessRepairs,
  ...projectBuild,
  isRunning,
  activeBuildCount,
};
