import type {
  ProjectQualityProfile,
  QualityGate,
  QualityGateRun,
} from '#shared/projects/quality-gates';
import type { SpecCompletionContract } from '#shared/records/project';

import { normalizeRelativePath } from '../texts/expected-paths';

export interface GateSelection {
  readonly stage: QualityGateRun['stage'];
  readonly specId?: string | null;
  readonly contract?: SpecCompletionContract;
  /** Below the project's folder. */
  readonly changedFiles?: readonly string[];
}

/** The gates that have a say about a spec, or about the whole project. */
export function selectGates(
  { gates, specOverrides }: ProjectQualityProfile,
  { stage, specId, contract, changedFiles = [] }: GateSelection,
): QualityGate[] {
  const own = (specId && specOverrides[specId]) || [];
  return qualityGatesForStage(own.length > 0 ? own : gates, stage).filter((gate) =>
    isRelevantGate(gate, contract, changedFiles),
  );
}

/** The whole project has to pass all of them. */
const qualityGatesForStage = (
  gates: readonly QualityGate[],
  stage: QualityGate['stage'],
): QualityGate[] => gates.filter((gate) => stage === 'project' || gate.stage === stage);

/** Whether a spec has to do with the gate's module. */
const isRelevantGate = (
  { moduleRoot }: Pick<QualityGate, 'moduleRoot'>,
  contract: Pick<SpecCompletionContract, 'expectedPaths'> | undefined,
  changedFiles: readonly string[],
): boolean =>
  !contract ||
  moduleRoot === '.' ||
  [...changedFiles, ...contract.expectedPaths.map(({ path }) => path)]
    .map(normalizeRelativePath)
    .some((path) => path === moduleRoot || path.startsWith(`${moduleRoot}/`));
