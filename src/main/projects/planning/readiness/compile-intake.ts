/*
 * Gathers findings from a project's texts, rules and dependency graph and decides whether it is
 * ready to build. Each finding first gets an id and a fingerprint from identify, then all are
 * sorted, and only after that are waivers laid over them. The project's fingerprint is taken from
 * the findings without their waivers, so waiving one can change ready and the counts but not the
 * fingerprint.
 */
import { hash } from 'node:crypto';

import type {
  IntakeFinding,
  IntakeWaiver,
  ProjectIntakeContract,
} from '#shared/projects/readiness';

import { type FindingFacts, graphFindings, specFindings } from './findings';
import { buildGlossary } from './glossary';
import { guidanceConflicts } from './guidance-conflicts';
import type { IntakeSources } from './intake-sources';
import { mapInTurns } from './map-in-turns';
import { overlappingSpecs } from './overlapping-specs';

/** Those that come first stand in the way of a build. */
const SEVERITIES: readonly IntakeFinding['severity'][] = ['blocker', 'warning', 'info'];

const byTitle = new Intl.Collator().compare;

/** Judges whether a project can be built. The same texts give the same fingerprint. */
export async function compileProjectIntake(
  { projectId, specs, skillCount, rules, graph }: IntakeSources,
  waivers: readonly IntakeWaiver[] = [],
): Promise<ProjectIntakeContract> {
  // The sort is stable: findings of equal severity and title stay in the order in which they are
  // gathered here, and that order goes into the project's fingerprint.
  const found = [
    ...(await mapInTurns(specs, specFindings)).flat(),
    ...(await overlappingSpecs(specs)),
    ...guidanceConflicts(rules),
    ...graphFindings(graph, specs),
  ]
    .map(identify)
    .sort(
      (one, other) =>
        SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity) ||
        byTitle(one.title, other.title),
    );
  // The fingerprint covers these in this order.
  const terms = {
    version: 1,
    projectId,
    specCount: specs.length,
    skillCount,
    ruleCount: rules.length,
    dependencyCount: graph.edges.length,
    findings: found,
  } as const;
  const findings = found.map((finding): IntakeFinding => {
    // Both must match. Once the text behind a finding changes, its id may still fit but its
    // fingerprint does not, so the old waiver no longer applies.
    const isMeant = ({ findingId, findingFingerprint }: IntakeWaiver) =>
      findingId === finding.id && findingFingerprint === finding.fingerprint;
    return { ...finding, waiver: waivers.find(isMeant) ?? null };
  });
  // Waived findings do not count: of two blockers with one waived, blockerCount is 1 and ready
  // stays false.
  const count = (severity: IntakeFinding['severity']) =>
    findings.filter((finding) => finding.severity === severity && !finding.waiver).length;
  const blockerCount = count('blocker');
  return {
    ...terms,
    findings,
    fingerprint: sha256(terms),
    compiledAt: new Date().toISOString(),
    ready: blockerCount === 0,
    blockerCount,
    warningCount: count('warning'),
    waivedCount: findings.filter(({ waiver }) => waiver).length,
    glossary: buildGlossary(specs),
    effectiveRuleSources: rules,
  };
}

/**
 * JSON keeps the order in which keys were set, so moving a property in an object that is passed
 * here changes the hash.
 */
const sha256 = (value: object): string => hash('sha256', JSON.stringify(value));

/** Its id stays while its text changes, and its fingerprint does not: a waiver is for what was read. */
function identify({ about, ...finding }: FindingFacts): Omit<IntakeFinding, 'waiver'> {
  const { category, severity, title, detail, recommendation, specIds, sources } = finding;
  // Ids and sources are sorted as copies, so a finding that names the same specs in another order
  // keeps its id, while the returned lists keep the order they came in.
  const identity = {
    category,
    specIds: [...specIds].sort(),
    sources: [...sources].sort(),
    title,
  };
  return {
    id: sha256(identity).slice(0, 20),
    fingerprint: sha256({
      ...identity,
      severity,
      detail,
      recommendation,
      sourceFingerprint: about === undefined ? '' : hash('sha256', about),
    }),
    category,
    severity,
    title,
    detail,
    recommendation,
    specIds,
    sources,
  };
}
