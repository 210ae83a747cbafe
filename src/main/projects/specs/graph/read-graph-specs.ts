import { setImmediate as nextTurn } from 'node:timers/promises';

import type { ProjectSpec } from '#shared/records/project';

import { namedPaths } from '../../texts/expected-paths';
import { extractRequiredSymbols } from '../../texts/required-symbols';
import { layerOf } from './architecture-layers';
import { explicitReferences } from './explicit-references';
import type { GraphSpec } from './graph-spec';

export type SpecText = readonly [spec: ProjectSpec, content: string];

/** Two paths that mean the same file on some system give the same text. */
const comparablePath = (path: string): string =>
  path.replaceAll('\\', '/').replace(/^\.\//, '').toLowerCase();

/** Specs that are read before others have their turn. */
const AT_ONCE = 20;

/** Reads the specs of a project for its graph. Hundreds of them take a while. */
export async function readGraphSpecs(texts: readonly SpecText[]): Promise<GraphSpec[]> {
  const referencesOf = explicitReferences(texts.map(([spec]) => spec));
  const specs: GraphSpec[] = [];
  for (const [{ id, title, specOrder, status, assuranceResult }, content] of texts) {
    if (specs.length % AT_ONCE === AT_ONCE - 1) await nextTurn();
    const written = assuranceResult?.changedFiles.filter(({ exists }) => exists) ?? [];
    const paths = [...namedPaths(content), ...written];
    specs.push({
      id,
      title,
      specOrder,
      status,
      expectedPaths: [...new Set(paths.map(({ path }) => comparablePath(path)))],
      requiredSymbols: extractRequiredSymbols(content).map(({ name }) => name),
      references: referencesOf(content),
      layer: layerOf(title, content),
    });
  }
  return specs;
}
