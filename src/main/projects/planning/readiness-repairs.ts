/*
 * Fills in acceptance criteria and implementation files that specs lack. A user can have one
 * finding mended, or the whole project can be gone through automatically. Both ways read a spec,
 * compute its new text and write it on the condition that the old text is still in place. They
 * differ when that fails: the first reports an error, the second passes over the spec.
 */
import type { IntakeFinding, ProjectIntakeContract } from '#shared/projects/readiness';
import type { Project, ProjectSpec } from '#shared/records/project';

import { recordAudit } from '../../audit/audit';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { isRunning } from '../build-registry';
import { specDocuments } from '../specs/spec-documents';
import { requirementReadinessError } from '../specs/spec-templates';
import { ensureAcceptanceCriteria } from '../texts/acceptance-criteria';
import { ensureImplementationFiles, type ProjectLayout } from '../texts/implementation-files';
import { projectIntakeCompilerService } from './project-intake-compiler-service';
import { readProjectLayout } from './project-layout';

type Repair = (content: string, spec: Pick<ProjectSpec, 'title'>, project: ProjectFacts) => string;

/**
 * Gathered once per call and shared by its specs, since the layout means reading the project's
 * folder.
 */
interface ProjectFacts {
  readonly about: string;
  readonly layout: ProjectLayout;
}

const CHANGED = 'This finding changed or no longer exists. Refresh readiness and try again.';

const factsOf = async (project: Project): Promise<ProjectFacts> => ({
  about: project.description ?? '',
  layout: await readProjectLayout(project),
});

const nameFiles: Repair = (content, { title }, { about, layout }) =>
  ensureImplementationFiles(content, title, about, layout);

/** What is missing in a spec and can be told from the rest of it. All else is for the user to decide. */
const REPAIRS: Partial<Record<IntakeFinding['category'], Repair>> = {
  acceptance_criteria: ensureAcceptanceCriteria,
  deliverable_ownership: nameFiles,
};

/**
 * Both methods compare the new text with the old before writing, so a spec that already has what
 * it needs is not written again.
 */
export const readinessRepairs = {
  /** Mends one finding, and answers what is left. It counts as an edit of the spec. */
  async autoFixIntakeFinding(
    projectId: string,
    findingId: string,
    findingFingerprint: string,
  ): Promise<ProjectIntakeContract> {
    // The finding is looked up in a fresh compile, so a fingerprint from before an edit is
    // refused. The project is fetched after that, as it may have been deleted while the texts were
    // read.
    const { findings } = await projectIntakeCompilerService.compile(projectId);
    const finding = findings.find(
      ({ id, fingerprint }) => id === findingId && fingerprint === findingFingerprint,
    );
    const project = projectRepo.get(projectId);
    if (!finding || !project) throw new Error(CHANGED);
    // Categories without an entry, such as conflicting rules, have no repair and end in the error
    // below.
    const repair = REPAIRS[finding.category];
    if (!repair) {
      throw new Error(
        'This one needs a decision only you can make — open the specification to resolve it.',
      );
    }
    const facts = await factsOf(project);
    let repaired = 0;
    for (const specId of finding.specIds) {
      const spec = projectSpecRepo.get(specId);
      if (!spec) throw new Error(CHANGED);
      const { content } = await specDocuments.readContent(specId);
      const text = repair(content, spec, facts);
      if (text === content) continue;
      // `replaces` names the text that the repair was computed from. If the write does not go
      // through, the result would rest on outdated text, so the user is asked to refresh.
      if (!(await specDocuments.writeContent(specId, text, { replaces: content }))) {
        throw new Error(CHANGED);
      }
      repaired++;
    }
    // Reached when the repair left the text of each spec unchanged. Without this the caller would
    // take an untouched project for a mended one.
    if (repaired === 0) {
      throw new Error('That specification is already repaired. Refresh readiness.');
    }
    return projectIntakeCompilerService.compile(projectId);
  },

  /**
   * Mends all that has one right answer in specs that are not built yet, and answers the titles of
   * those that it changed. A text that somebody edits meanwhile stays theirs.
   */
  async autoRepairIntake(projectId: string): Promise<string[]> {
    const project = projectRepo.get(projectId);
    // While a build runs the specs are left alone, and an unknown project is no error here: both
    // answer an empty list.
    if (!project || isRunning(projectId)) return [];
    const facts = await factsOf(project);
    const repaired: string[] = [];
    for (const spec of await specDocuments.list(projectId)) {
      // A finished spec keeps its text even if something is missing in it, since it has been built
      // from that text.
      if (spec.status === 'done') continue;
      const { content } = await specDocuments.readContent(spec.id);
      // A spec whose requirements are not ready yet is passed over, as there is nothing to derive
      // files or criteria from.
      if (requirementReadinessError(spec, content)) continue;
      // The files are added first and the criteria are then worked out on that result, so one
      // write covers both.
      const text = ensureAcceptanceCriteria(nameFiles(content, spec, facts));
      if (text === content) continue;
      // Titles are collected only after a successful write, so neither the answer nor the audit
      // entry names a spec that somebody else changed meanwhile.
      if (await specDocuments.writeAutomaticRepair(spec.id, text, { replaces: content })) {
        repaired.push(spec.title);
      }
    }
    // One audit entry covers the whole run, and a run that changed nothing leaves none.
    if (repaired.length > 0) {
      recordAudit({
        action: 'Project Intake Auto-Repaired',
        newValue: { projectId, specs: repaired },
      });
    }
    return repaired;
  },
};
