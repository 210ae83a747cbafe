import { projectBuild } from './build/project-build';
import { buildEntry } from './planning/build-entry';
import { planGeneration } from './planning/plan-generation';
import { specRefinement } from './planning/spec-refinement';
import { projectRecords } from './specs/project-records';

/** Projects as the screens know them. */
export const projectService = {
  ...projectRecords,
  ...buildEntry,
  ...planGeneration,
  ...specRefinement,
  pause: projectBuild.cancel,
};
