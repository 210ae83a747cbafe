/*
 * Works out whether a project is ready to build, and keeps the waivers with which a user accepts a
 * finding. Each call compiles afresh from the specs, rules and dependency graph and then applies
 * the stored waivers, so no verdict is cached. Waivers are kept as one JSON list per project in
 * the settings. A waiver is tied to the fingerprint of a finding as well as its id, and so lapses
 * when the finding changes.
 */
import type { IntakeWaiver, ProjectIntakeContract } from '#shared/projects/readiness';
import { counted } from '#shared/text/counted';
import { isRecord } from '#shared/workflow/json-value';

import { safeParse } from '../../database/client';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { resolveCascadingProjectRules } from '../../records/project-guardrails';
import { ProjectIntakeBlockedError } from '../build-errors';
import { projectDependencyGraphService } from '../specs/project-dependency-graph-service';
import { readDocument } from '../specs/project-texts';
import { compileProjectIntake } from './readiness/compile-intake';

const MAX_SPECS = 500;
const MAX_WAIVERS = 2000;
const MIN_REASON = 10;
const MAX_REASON = 1000;
const WAIVER_KEY_PREFIX = 'project.intakeWaivers.';

/** Knows whether a project can be built, from its texts as they are at each call. */
export const projectIntakeCompilerService = {
  // A spec without a readable document counts as empty text, so it turns up in the findings
  // instead of making the call fail. Exactly 500 specs are accepted, and 501 are refused before
  // any text is read.
  async compile(projectId: string): Promise<ProjectIntakeContract> {
    const project = projectRepo.get(projectId);
    if (!project) throw new Error(`Project ${projectId} not found`);
    const specs = projectSpecRepo.listByProject(projectId);
    if (specs.length > MAX_SPECS) {
      throw new Error(`Project intake supports at most ${MAX_SPECS} specifications per project.`);
    }
    const [texts, graph] = await Promise.all([
      Promise.all(
        specs.map(async (spec) => ({
          spec,
          content: (await readDocument(project, spec.fileName)) ?? '',
        })),
      ),
      projectDependencyGraphService.get(projectId),
    ]);
    return compileProjectIntake(
      {
        projectId,
        specs: texts,
        skillCount: projectSpecRepo.listByProject(projectId, 'skill').length,
        rules: resolveCascadingProjectRules(projectId).map((text) => ({
          text,
          source: 'Project guardrail',
        })),
        graph,
      },
      readWaivers(projectId),
    );
  },

  /** Fails with a `ProjectIntakeBlockedError` while a blocker is left that nobody waived. */
  async assertReady(projectId: string): Promise<ProjectIntakeContract> {
    // Goes through the exported constant rather than `this`, so the method also works when it is
    // passed on without its object.
    const contract = await projectIntakeCompilerService.compile(projectId);
    if (contract.ready) return contract;
    const blockers = counted(contract.blockerCount, 'unresolved blocker');
    throw new ProjectIntakeBlockedError(
      `Project intake needs review: ${blockers}. Open Readiness to resolve or explicitly waive each finding.`,
      contract,
    );
  },

  /** Lets a project be built in spite of a finding, for as long as that stays what the user read. */
  async waive(
    projectId: string,
    findingId: string,
    findingFingerprint: string,
    givenReason: string,
    actor = 'local-user',
  ): Promise<ProjectIntakeContract> {
    const reason = givenReason.trim();
    if (reason.length < MIN_REASON || reason.length > MAX_REASON) {
      throw new Error('Provide a waiver reason between 10 and 1,000 characters.');
    }
    // Compiles again instead of relying on what the caller saw: a text edited since then gives
    // another fingerprint, and the waiver is refused.
    const { findings } = await projectIntakeCompilerService.compile(projectId);
    const finding = findings.find(
      ({ id, fingerprint }) => id === findingId && fingerprint === findingFingerprint,
    );
    if (!finding) {
      throw new Error(
        'This finding changed or no longer exists. Refresh readiness before waiving it.',
      );
    }
    if (finding.severity === 'info') {
      throw new Error('Informational findings do not require waivers.');
    }
    // Two conflicts between rules have the same id: each keeps its own waiver.
    const others = new Set(findings.map(({ fingerprint }) => fingerprint));
    // The finding being waived is taken out so that its earlier waiver, if there is one, is
    // replaced. Say X has fingerprints 1 and 2, and 1 is waived: waiving 2 keeps the waiver for 1,
    // while one for an outdated fingerprint 0 of X is dropped.
    others.delete(findingFingerprint);
    // From this read to the write nothing is awaited, so two waivers given at nearly the same time
    // cannot overwrite each other.
    const kept = readWaivers(projectId).filter(
      (waiver) => waiver.findingId !== findingId || others.has(waiver.findingFingerprint),
    );
    const createdAt = new Date().toISOString();
    // The new waiver goes last, because `writeWaivers` cuts from the front when the list is too
    // long.
    writeWaivers(projectId, [...kept, { findingId, findingFingerprint, reason, actor, createdAt }]);
    return projectIntakeCompilerService.compile(projectId);
  },

  revokeWaiver(projectId: string, findingId: string): Promise<ProjectIntakeContract> {
    // Filters by id whatever the fingerprint, so conflicts that share an id lose their waivers
    // together. An id without waivers leaves the list as it was.
    const kept = readWaivers(projectId).filter((waiver) => waiver.findingId !== findingId);
    writeWaivers(projectId, kept);
    return projectIntakeCompilerService.compile(projectId);
  },

  /** Forgets the waivers of a project that is being deleted. */
  remove: (projectId: string): void => settingsRepo.remove(WAIVER_KEY_PREFIX + projectId),
};

function readWaivers(projectId: string): IntakeWaiver[] {
  // Entries that lack one of the five text fields are dropped one by one, and a stored value that
  // is no list counts as none, so damaged settings cannot stop a compile.
  const stored = safeParse<unknown>(settingsRepo.get(WAIVER_KEY_PREFIX + projectId), []);
  return Array.isArray(stored) ? stored.filter(isWaiver).slice(0, MAX_WAIVERS) : [];
}

const isWaiver = (value: unknown): value is IntakeWaiver =>
  isRecord(value) &&
  ['findingId', 'findingFingerprint', 'reason', 'actor', 'createdAt'].every(
    (field) => typeof value[field] === 'string',
  );

/**
 * An empty list removes the key instead of storing "[]".
 */
function writeWaivers(projectId: string, waivers: readonly IntakeWaiver[]): void {
  // A project that was deleted meanwhile leaves nothing behind.
  if (waivers.length === 0 || !projectRepo.get(projectId)) {
    settingsRepo.remove(WAIVER_KEY_PREFIX + projectId);
  } else {
    // Keeps the newest: with 2000 stored and one added, the list has 2001 and the oldest goes.
    settingsRepo.set(WAIVER_KEY_PREFIX + projectId, JSON.stringify(waivers.slice(-MAX_WAIVERS)));
  }
}
