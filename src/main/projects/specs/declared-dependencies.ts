/*
 * Carries the prerequisites that spec files declare over to the project's dependency graph. Files
 * are matched to recorded specs by file name, ignoring case, and a hash of names and references
 * tells whether the project said the same last time. If not, the references are resolved to spec
 * ids, compared with what the graph holds, and the differences go to the graph service in one
 * call.
 */
import { hash } from 'node:crypto';

import { createLogger } from '../../core/logger';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { resolveSpecReference, specDependsOn, type SpecFile } from '../texts/spec-files';
import { projectDependencyGraphService } from './project-dependency-graph-service';

const log = createLogger('projects');

/** By project: what its files said when they were last heard. Most looks at them find the same. */
const heard = new Map<string, string>();

/** Tells the graph what the files of specs say that they need. A circle among them stops builds. */
export async function applyDeclaredDependencies(
  projectId: string,
  files: readonly SpecFile[],
): Promise<void> {
  const specs = projectSpecRepo.listByProject(projectId);
  const specOf = new Map(specs.map((spec) => [spec.fileName.toLowerCase(), spec]));
  const declared = files.flatMap(({ fileName, content }) => {
    const references = specDependsOn(content);
    const spec = references && specOf.get(fileName.toLowerCase());
    return spec ? [{ spec, references }] : [];
  });
  const names = specs.map(({ id, fileName, title }) => [id, fileName, title]);
  const words = declared.map(({ spec, references }) => [spec.id, references]);
  // The names belong in the hash because a new or renamed spec can make an unchanged reference
  // resolve differently.
  const saying = hash('sha256', JSON.stringify([names, words]));
  if (heard.get(projectId) === saying) return;

  const before = projectDependencyGraphService.declaredDependencies(projectId);
  // Specs that declared something before but not now get null, which differs from the empty list
  // of a spec whose references resolve to nothing.
  const silent = [...before.keys()].filter((id) => declared.every(({ spec }) => spec.id !== id));
  const changes = new Map<string, readonly string[] | null>(silent.map((id) => [id, null]));
  for (const { spec, references } of declared) {
    const wanted = new Set<string>();
    for (const reference of references) {
      const named = resolveSpecReference(reference, specs);
      if (named && named !== spec) wanted.add(named.id);
      else {
        log.warn('Spec depends-on names no other spec in this project', {
          projectId,
          spec: spec.fileName,
          reference,
        });
      }
    }
    // Order does not matter: known [a, b] equals wanted {b, a}. For a spec without an entry the
    // length is undefined, so even an empty declaration is passed on.
    const known = before.get(spec.id);
    const isKnown = known?.length === wanted.size && known.every((id) => wanted.has(id));
    if (!isKnown) changes.set(spec.id, [...wanted]);
  }
  if (changes.size > 0) await projectDependencyGraphService.setDependencies(projectId, changes);
  // Remembered after the graph has taken the changes, so that a call that throws is tried again
  // next time.
  heard.set(projectId, saying);
}
