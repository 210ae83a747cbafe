import { hash } from 'node:crypto';

import type { ProjectSpec, SpecCompletionContract } from '#shared/records/project';

import { extractAcceptanceCriteria } from './acceptance-criteria';
import { extractExpectedPaths } from './expected-paths';
import { extractRequiredSymbols } from './required-symbols';
import { extractVerificationCommands } from './verification-commands';

/** A document that every build of a project is given. */
export interface SkillDocument {
  readonly title: string;
  readonly fileName: string;
  readonly content: string;
}

interface ContractSources {
  readonly spec: Pick<ProjectSpec, 'id' | 'specOrder'>;
  readonly content: string;
  readonly allSpecs: readonly ProjectSpec[];
  readonly rules: readonly string[];
  readonly skills: readonly SkillDocument[];
  /** What has to be done first; without it, all earlier specs. */
  readonly dependencies?: SpecCompletionContract['dependencies'];
}

const MAX_GUIDANCE = 200;

/** What a spec must deliver, read from its text. The same text, rules and skills give the same contract. */
export function deriveSpecCompletionContract({
  spec,
  content,
  allSpecs,
  rules,
  skills,
  dependencies = allSpecs
    .filter(({ kind, specOrder }) => kind === 'spec' && specOrder < spec.specOrder)
    .map(({ id, title }) => ({ specId: id, title })),
}: ContractSources): SpecCompletionContract {
  // Its digest covers these in this order.
  const terms = {
    version: 1,
    specContentHash: hash('sha256', content),
    requiresFileChanges: true,
    expectedPaths: extractExpectedPaths(content),
    requiredSymbols: extractRequiredSymbols(content),
    verificationCommands: extractVerificationCommands(content),
    acceptanceCriteria: extractAcceptanceCriteria(content),
    dependencies,
    guidance: {
      rules: rules
        .slice(0, MAX_GUIDANCE)
        .map((rule) => ({ text: rule.slice(0, 2000), hash: hash('sha256', rule) })),
      skills: skills.slice(0, MAX_GUIDANCE).map((skill) => ({
        title: skill.title.slice(0, 200),
        fileName: skill.fileName.slice(0, 240),
        contentHash: hash('sha256', skill.content),
      })),
    },
  } as const;
  return {
    ...terms,
    contractId: hash('sha256', JSON.stringify(terms)),
    derivedAt: new Date().toISOString(),
  };
}
