/*
 * Decides whether a project can be built now, and answers with its dependency graph if so. Stored
 * records are first brought in line with the folder, then the checks run one after the other, and
 * the first that fails throws its sentence and keeps the later ones from running. A project that
 * is being built already skips all of this.
 */
import type { ProjectDependencyGraph } from '#shared/projects/dependency-graph';
import type { Project } from '#shared/records/project';

import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { noticeChanges } from '../../records/workspace-verification';
import { runningBuilds } from '../build-registry';
import { projectIntakeCompilerService } from '../planning/project-intake-compiler-service';
import { projectQualityGateService } from '../quality/project-quality-gate-service';
import { isVerifiedComplete } from '../quality/project-verification';
import { projectDependencyGraphService } from '../specs/project-dependency-graph-service';
import { readDocument } from '../specs/project-texts';
import { requirementReadinessError } from '../specs/spec-templates';
import { syncFromDisk } from '../specs/spec-sync';

/** Fails with a sentence for the user when the project cannot be built as it is. */
export async function assertRunnable(projectId: string): Promise<ProjectDependencyGraph> {
  // Syncing under a running build could change the specs it works on, so the graph is returned as
  // it stands.
  if (runningBuilds.has(projectId)) return projectDependencyGraphService.get(projectId);
  // Both steps come before the reads below: an edited spec goes back to the queue here, and
  // changed files are noted in the verification that `isProved` looks at.
  await syncFromDisk(projectId);
  await noticeChanges(projectId);
  const project = projectRepo.get(projectId);
  if (!project) throw new Error(`Project ${projectId} not found`);
  const specs = projectSpecRepo.listByProject(projectId);
  if (specs.length === 0) throw new Error('No spec files to build. Add a markdown file first.');
  // `every` is true for an empty list, which the check above has ruled out. Specs that are all
  // done without a proof pass, so that the final checks can run again.
  if (specs.every(({ status }) => status === 'done') && isProved(project)) {
    throw new Error(
      'This project is already built and its final checks pass. Edit a spec to change it, or use Rebuild from scratch.',
    );
  }
  // Skill documents are held to the same readiness rule as specs, though they do not count as
  // something to build.
  for (const document of [...specs, ...projectSpecRepo.listByProject(projectId, 'skill')]) {
    // A document that cannot be found is judged as empty text.
    const text = (await readDocument(project, document.fileName)) ?? '';
    const problem = requirementReadinessError(document, text);
    if (problem) {
      throw new Error(
        `${problem} Replace starter content with clear, actionable instructions and testable requirements before running the project.`,
      );
    }
  }
  await projectIntakeCompilerService.assertReady(projectId);
  return projectDependencyGraphService.assertRunnable(projectId);
}

/** A project from before there were verdicts is judged by what its checks said. */
const isProved = (project: Project): boolean =>
  project.verification
    ? isVerifiedComplete(project)
    : project.status === 'completed' &&
      project.statusReason !== 'known_failures' &&
      !projectQualityGateService.hasBlockingProjectFailure(project.id);
