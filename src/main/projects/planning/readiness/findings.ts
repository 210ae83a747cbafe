/*
 * Turns single specs and the dependency graph into findings that have no identity yet;
 * compileProjectIntake adds that later. The findings of a spec carry its whole text in about, so
 * any edit of the spec renews their fingerprints. Those of the graph carry none, and change only
 * with what they say themselves. Both functions return an empty list when nothing is wrong.
 */
import type { IntakeFinding } from '#shared/projects/readiness';

import { hasAcceptanceCriteria } from '../../texts/acceptance-criteria';
import { namedPaths } from '../../texts/expected-paths';
import type { IntakeSources, SpecText } from './intake-sources';

/** A finding before it has its identity. */
export interface FindingFacts extends Omit<IntakeFinding, 'id' | 'fingerprint' | 'waiver'> {
  /** The text that it is about: any change of that makes it another finding. */
  readonly about?: string;
}

/** Words that leave open what is to be built. A path such as "/etc/hosts" has none of them. */
const AMBIGUOUS =
  /(?<![\w/])(?:tbd|todo|fixme|decide later|as appropriate|if necessary|somehow|etc|and so on)(?![\w/])/gi;

/** What a spec lacks by itself. */
export function specFindings({ spec, content }: SpecText): FindingFacts[] {
  const findings: FindingFacts[] = [];
  // Fills in what is the same for each finding of this spec, so the checks below give only what
  // differs. The void drops the new length that push returns.
  const add = (finding: Omit<FindingFacts, 'specIds' | 'sources' | 'about'>) =>
    void findings.push({
      ...finding,
      specIds: [spec.id],
      sources: [spec.fileName],
      about: content,
    });
  // The three checks are independent of each other: a spec can get up to three findings, two of
  // them blockers.
  if (!hasAcceptanceCriteria(content)) {
    add({
      category: 'acceptance_criteria',
      severity: 'blocker',
      title: `Acceptance criteria missing: ${spec.title}`,
      detail: 'The specification has no measurable acceptance criteria or testing requirements.',
      recommendation:
        'Add an Acceptance Criteria or Testing Requirements section with observable pass/fail outcomes.',
    });
  }
  // One path that namedPaths finds is enough to pass.
  if (namedPaths(content).length === 0) {
    add({
      category: 'deliverable_ownership',
      severity: 'blocker',
      title: `Implementation files not specified: ${spec.title}`,
      detail:
        'The specification does not name an exact implementation file, so an agent could create a second app root or duplicate files that already exist.',
      recommendation:
        'Add an Implementation Files section with backticked workspace-relative paths (for example `src/index.html`) and say whether each file is created or updated.',
    });
  }
  const terms = new Set(content.match(AMBIGUOUS)?.map((term) => term.toLowerCase()));
  if (terms.size > 0) {
    add({
      category: 'ambiguous_requirement',
      severity: 'warning',
      title: `Ambiguous language: ${spec.title}`,
      detail: `Potentially non-testable terms: ${[...terms].join(', ')}.`,
      recommendation:
        'Replace these terms with explicit behavior, boundaries, or a documented decision.',
    });
  }
  return findings;
}

/** What is wrong with the order of building. */
export function graphFindings(
  { cycles, conflicts }: IntakeSources['graph'],
  specs: readonly SpecText[],
): FindingFacts[] {
  // Cycles name specs by id, while people know them by their files.
  const names = new Map(specs.map(({ spec }) => [spec.id, spec.fileName]));
  return [
    ...cycles.map((specIds): FindingFacts => {
      // An id that is not among the given specs stands for itself, so the cycle is still shown at
      // its full length. Two specs read as "specs/01-a.md -> specs/02-b.md".
      const sources = specIds.map((id) => names.get(id) ?? id);
      return {
        category: 'dependency_cycle',
        severity: 'blocker',
        title: 'Circular specification dependency',
        detail: `The dependency plan contains a cycle across ${sources.join(' -> ')}.`,
        recommendation:
          'Edit project prerequisites so every specification has an acyclic execution order.',
        specIds,
        sources,
      };
    }),
    ...conflicts.map(({ path, reason, specIds }): FindingFacts => ({
      category: 'file_ownership_conflict',
      severity: 'warning',
      title: `Shared file ownership: ${path}`,
      detail: reason,
      recommendation:
        'Keep these specifications serialized or assign a single owner for the shared contract.',
      specIds,
      sources: [path],
    })),
  ];
}
