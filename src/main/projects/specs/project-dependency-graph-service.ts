/*
 * Works out which specs of a project must be built before others, and keeps the result as JSON in
 * the settings under a key for each project. A request reads the spec files, skills and rules and
 * compares their fingerprint with the stored one. If they match, just the statuses are refreshed;
 * otherwise edges are guessed, joined with the declared ones, analyzed and stored under the next
 * revision. Declared prerequisites are kept beside the graph, so they outlast each new
 * computation. Stored state is read again after the last await before a new graph is computed, so
 * that prerequisites set meanwhile are not overwritten.
 */
import { hash } from 'node:crypto';

import type {
  FileConflict,
  ProjectDependencyGraph,
  SpecEdge,
  SpecNode,
} from '#shared/projects/dependency-graph';
import type { Project } from '#shared/records/project';
import { counted } from '#shared/text/counted';

import { safeParse } from '../../database/client';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { resolveCascadingProjectRules } from '../../records/project-guardrails';
import { ProjectDependencyGraphError } from '../build-errors';
import type { SkillDocument } from '../texts/completion-contract';
import { readSpecFiles } from '../texts/spec-files';
import { analyzeGraph } from './graph/analyze-graph';
import { architectureEdges } from './graph/architecture-layers';
import type { GraphSpec } from './graph/graph-spec';
import { readGraphSpecs, type SpecText } from './graph/read-graph-specs';
import { keepAcyclic } from './graph/keep-acyclic';
import { readSkillDocuments } from './project-texts';

export const GRAPH_KEY_PREFIX = 'project.dependencyGraph.';
/**
 * The cut is made after circles have been dealt with. Taking edges away cannot close a new one.
 */
const MAX_EDGES = 20_000;
/** Another number has all graphs worked out anew, as texts are read in another way. */
const METHOD = 2;

/** What is kept of a project's graph. */
interface StoredGraph {
  readonly revision: number;
  readonly graph: ProjectDependencyGraph;
  /**
   * Kept whole, even when a spec at one end is gone. The edges in the graph hold just those whose
   * two ends exist.
   */
  readonly manualEdges: readonly SpecEdge[];
  /** Specs whose prerequisites somebody set: nothing is guessed for them. */
  readonly overriddenSpecIds: readonly string[];
}

type Manual = Pick<StoredGraph, 'manualEdges' | 'overriddenSpecIds'>;

/** Knows which spec of a project has to be built before which other one. */
export const projectDependencyGraphService = {
  /** The graph as the files are now. */
  get: (projectId: string): Promise<ProjectDependencyGraph> => plan(projectId),

  /** The same, worked out anew in any case. */
  replan: (projectId: string): Promise<ProjectDependencyGraph> => plan(projectId, { force: true }),

  /** Says what specs need, by their ids. Nothing is guessed for them then, until it is null. */
  async setDependencies(
    projectId: string,
    wanted: ReadonlyMap<string, readonly string[] | null>,
  ): Promise<void> {
    const sources = await readSources(projectId);
    const specs = await readGraphSpecs(sources.texts);
    // Read after the last await. From here to the store nothing yields, so no other call can slip
    // in and have its prerequisites overwritten.
    const { manualEdges, overriddenSpecIds } = manualOf(readStored(projectId));
    const added = [...wanted].flatMap(([specId, prerequisites]) =>
      (prerequisites ?? []).map((id) =>
        newEdge(id, specId, 'manual', 'The spec says that it depends on this one.'),
      ),
    );
    // A list replaces all declared edges into that spec. An empty list still marks it as
    // overridden, so it has no prerequisites and gets no guesses. Null drops both the edges and
    // the mark, and guessing resumes. Specs that are not in the map keep what they had, because
    // get() gives undefined for them and not null.
    const manual = {
      manualEdges: [...manualEdges.filter(({ toSpecId }) => !wanted.has(toSpecId)), ...added],
      overriddenSpecIds: [...new Set([...overriddenSpecIds, ...wanted.keys()])].filter(
        (id) => wanted.get(id) !== null,
      ),
    };
    store(compute(sources, specs, manual), manual);
  },

  /** What specs were said to need, by their ids. It looks at no file. */
  declaredDependencies(projectId: string): ReadonlyMap<string, readonly string[]> {
    const { manualEdges, overriddenSpecIds } = manualOf(readStored(projectId));
    // A spec declared to need nothing appears with an empty list, while one left to guessing is
    // absent from the map. Callers can tell the two apart.
    return new Map(
      overriddenSpecIds.map((specId) => [
        specId,
        manualEdges.filter(({ toSpecId }) => toSpecId === specId).map((edge) => edge.fromSpecId),
      ]),
    );
  },

  /** Fails when specs need each other in a circle. */
  async assertRunnable(projectId: string): Promise<ProjectDependencyGraph> {
    // A graph with circles is stored and returned like any other. Only here does it become an
    // error.
    const graph = await plan(projectId);
    if (!graph.valid) throw invalidGraph(graph);
    return graph;
  },

  // Two specs may be joined by more than one edge, as guessing makes one for each file they share.
  // The set keeps each prerequisite once.
  prerequisites: (graph: ProjectDependencyGraph, specId: string): string[] => [
    ...new Set(
      graph.edges.filter(({ toSpecId }) => toSpecId === specId).map(({ fromSpecId }) => fromSpecId),
    ),
  ],

  /** Fails when a spec would come before one that it needs. */
  async validateOrder(projectId: string, orderedSpecIds: readonly string[]): Promise<void> {
    // Circles are refused first, because no order could satisfy them.
    const graph = await projectDependencyGraphService.assertRunnable(projectId);
    const places = new Map(orderedSpecIds.map((id, place) => [id, place]));
    const titles = new Map(graph.nodes.map(({ specId, title }) => [specId, title]));
    for (const { fromSpecId, toSpecId, kind, reason } of graph.edges) {
      // Specs that write the same file follow the order, whatever it is.
      if (kind === 'file_conflict') continue;
      const from = places.get(fromSpecId);
      const to = places.get(toSpecId);
      // An edge is checked only if both its ends are in the given order. For the edge Aa > Bb and
      // the order [Bb, Aa, Cc], from is 1 and to is 0, so the move is refused with the reason of
      // the edge.
      if (from === undefined || to === undefined || from < to) continue;
      const dependent = titles.get(toSpecId) ?? 'this spec';
      const prerequisite = titles.get(fromSpecId) ?? 'its prerequisite';
      throw new Error(`Cannot move ${dependent} before ${prerequisite}. ${reason}`);
    }
  },

  remove: (projectId: string): void => settingsRepo.remove(GRAPH_KEY_PREFIX + projectId),
};

const readStored = (projectId: string): StoredGraph | null =>
  safeParse<StoredGraph | null>(settingsRepo.get(GRAPH_KEY_PREFIX + projectId), null);

const manualOf = (stored: StoredGraph | null): Manual => ({
  manualEdges: stored?.manualEdges ?? [],
  overriddenSpecIds: stored?.overriddenSpecIds ?? [],
});

function store(graph: ProjectDependencyGraph, manual: Manual): ProjectDependencyGraph {
  const { projectId, revision } = graph;
  const stored: StoredGraph = { revision, graph, ...manual };
  // A project that was deleted meanwhile leaves nothing behind.
  if (projectRepo.get(projectId)) {
    settingsRepo.set(GRAPH_KEY_PREFIX + projectId, JSON.stringify(stored));
  }
  return graph;
}

/**
 * Ends in one of three ways: the stored graph untouched when the folder is away, the stored graph
 * with fresh statuses when the fingerprint matches, or a new graph. Without a stored graph, or
 * when forced, it computes one even if the folder is away.
 */
async function plan(
  projectId: string,
  { force = false }: { readonly force?: boolean } = {},
): Promise<ProjectDependencyGraph> {
  const sources = await readSources(projectId);
  const stored = readStored(projectId);
  if (stored?.graph && !force) {
    // A folder that is away changes nothing.
    if (sources.isAway) return stored.graph;
    const manual = manualOf(stored);
    // Compared before the texts are analyzed, so an unchanged project skips that work.
    if (stored.graph.fingerprint === fingerprintOf(sources, manual)) {
      const current = withStatuses(stored.graph);
      // The same object back means that no status differed, so nothing is written and the revision
      // stays.
      return current === stored.graph ? current : store(current, manual);
    }
  }
  const specs = await readGraphSpecs(sources.texts);
  // Somebody may have set a prerequisite meanwhile.
  const manual = manualOf(readStored(projectId));
  return store(compute(sources, specs, manual), manual);
}

/** Every build changes these many times, and none of the edges with them. */
function withStatuses(graph: ProjectDependencyGraph): ProjectDependencyGraph {
  const statuses = new Map(
    projectSpecRepo.listByProject(graph.projectId).map(({ id, status }) => [id, status]),
  );
  if (graph.nodes.every(({ specId, status }) => statuses.get(specId) === status)) return graph;
  // The fingerprint is carried over unchanged, since statuses are no part of it. The next request
  // therefore still matches.
  return {
    ...graph,
    revision: graph.revision + 1,
    generatedAt: new Date().toISOString(),
    nodes: graph.nodes.map((node) => ({
      ...node,
      status: statuses.get(node.specId) ?? node.status,
    })),
  };
}

/** What a graph is worked out from. */
interface Sources {
  readonly project: Project;
  /**
   * One entry for each spec in the database, in its listed order. A spec whose file was not found
   * has an empty text.
   */
  readonly texts: readonly SpecText[];
  /** The folder of specs cannot be read, and the texts are empty. */
  readonly isAway: boolean;
  readonly skills: readonly SkillDocument[];
  readonly rules: readonly string[];
}

async function readSources(projectId: string): Promise<Sources> {
  const project = projectRepo.get(projectId);
  if (!project) throw new Error(`Project ${projectId} not found`);
  const [files, skills] = await Promise.all([
    readSpecFiles(project.workspaceRoot),
    readSkillDocuments(project),
  ]);
  // Names are compared in lower case, so a file whose name differs from the record only in case is
  // still found. When the folder could not be read, files is null and the map is empty.
  const texts = new Map(files?.map(({ fileName, content }) => [fileName.toLowerCase(), content]));
  return {
    project,
    texts: projectSpecRepo
      .listByProject(projectId)
      .map((spec) => [spec, texts.get(spec.fileName.toLowerCase()) ?? '']),
    isAway: files === null,
    skills,
    rules: resolveCascadingProjectRules(projectId),
  };
}

/**
 * Keeps 24 hex digits, which is 96 bits. The input goes through JSON, so the order of keys and
 * array items changes the result.
 */
const shortHash = (value: unknown): string => hash('sha256', JSON.stringify(value)).slice(0, 24);

/**
 * Everything that can change edges or nodes belongs in here, or a stale graph would be reused.
 * Status is left out on purpose of reuse: builds change it constantly, and it is refreshed
 * separately. Manual edges and overridden ids are sorted, so the order in which they were declared
 * makes no difference.
 */
const fingerprintOf = (
  { texts, rules, skills }: Sources,
  { manualEdges, overriddenSpecIds }: Manual,
): string =>
  shortHash({
    method: METHOD,
    specs: texts.map(([{ id, title, specOrder }, content]) => ({
      id,
      title,
      order: specOrder,
      content,
    })),
    rules,
    skills,
    manual: manualEdges.map(({ fromSpecId, toSpecId }) => `${fromSpecId}>${toSpecId}`).sort(),
    overridden: [...overriddenSpecIds].sort(),
  });

function compute(
  sources: Sources,
  specs: readonly GraphSpec[],
  manual: Manual,
): ProjectDependencyGraph {
  const { project, rules, skills } = sources;
  const ruleHashes = rules.map((rule) => hash('sha256', rule));
  const conflicts = findConflicts(specs);
  const ids = new Set(specs.map(({ id }) => id));
  const overridden = new Set(manual.overriddenSpecIds);
  // A declared edge to a spec that no longer exists is left out of the graph but stays in the
  // stored declarations.
  const declared = manual.manualEdges.filter(
    ({ fromSpecId, toSpecId }) => ids.has(fromSpecId) && ids.has(toSpecId),
  );
  // Only guesses into an overridden spec are dropped. Other specs may still be guessed to depend
  // on it.
  const guessed = guessEdges(specs, conflicts).filter(({ toSpecId }) => !overridden.has(toSpecId));
  // Declared edges are passed apart from the guesses: a circle among them stays and makes the
  // graph invalid, while a guess that would close one is left out.
  const edges = keepAcyclic(declared, guessed).slice(0, MAX_EDGES);
  const analysis = analyzeGraph(specs, edges);
  const critical = new Set(analysis.criticalPath);
  // The depth of a spec is the index of its parallel group, so the specs of the first group have
  // depth 0.
  const depths = new Map(
    analysis.parallelGroups.flatMap((group, depth) => group.map((id) => [id, depth] as const)),
  );
  const toNode = (spec: GraphSpec): SpecNode => ({
    specId: spec.id,
    title: spec.title,
    order: spec.specOrder,
    status: spec.status,
    expectedPaths: spec.expectedPaths,
    requiredSymbols: spec.requiredSymbols,
    rulesApplied: rules.length,
    skillsApplied: skills.length,
    ruleHashes,
    skillFiles: skills.map(({ fileName }) => fileName),
    critical: critical.has(spec.id),
    depth: depths.get(spec.id) ?? 0,
  });
  // The revision goes on from the stored one: after 4 comes 5, and a project without a stored
  // graph starts at 1.
  return {
    version: 1,
    projectId: project.id,
    revision: (readStored(project.id)?.revision ?? 0) + 1,
    fingerprint: fingerprintOf(sources, manual),
    generatedAt: new Date().toISOString(),
    valid: analysis.cycles.length === 0,
    nodes: specs.map(toNode),
    edges,
    conflicts,
    ...analysis,
  };
}

function findConflicts(specs: readonly GraphSpec[]): FileConflict[] {
  const writers = new Map<string, string[]>();
  for (const { id, expectedPaths } of specs) {
    for (const path of expectedPaths) {
      // A path with an asterisk is a pattern and names no single file, so it cannot prove that two
      // specs write the same one.
      if (!path.includes('*')) writers.set(path, [...(writers.get(path) ?? []), id]);
    }
  }
  return [...writers]
    .filter(([, specIds]) => specIds.length > 1)
    .map(([path, specIds]) => ({
      id: shortHash(['conflict', path, specIds]),
      path,
      specIds,
      resolution: 'serialized',
      reason: `Multiple specs claim ${path}; execution is serialized in deterministic build order.`,
    }));
}

/** Those that are said most clearly come first. */
function guessEdges(specs: readonly GraphSpec[], conflicts: readonly FileConflict[]): SpecEdge[] {
  // Compares each spec with all the others. A spec that names itself gets no edge.
  const explicit = specs.flatMap((to) =>
    specs
      .filter((from) => from !== to && to.references.has(from.id))
      .map((from) => {
        const reason = `The spec explicitly references ${from.title} as a prerequisite.`;
        return newEdge(from.id, to.id, 'explicit', reason);
      }),
  );
  const architecture = architectureEdges(specs).map(({ from, to, reason }) =>
    newEdge(from.id, to.id, 'architecture', reason),
  );
  // Specs are listed in their order, and so are those of a conflict.
  const serialized = conflicts.flatMap(({ path, specIds }) =>
    specIds.slice(1).map((toId, place) => {
      // The index counts within the shortened list, so in the full list it points at the spec just
      // before this one. For [A, B, C] the result is A > B and B > C, a chain rather than an edge
      // for every pair.
      const reason = `Serialized because both specs plan to edit ${path}.`;
      return newEdge(specIds[place] ?? toId, toId, 'file_conflict', reason, path);
    }),
  );
  return [...explicit, ...architecture, ...serialized];
}

/**
 * The id depends only on the two ends, the kind and the path, so the same edge keeps its id when
 * the graph is computed again. The path keeps two shared files between the same specs apart.
 */
const newEdge = (
  fromSpecId: string,
  toSpecId: string,
  kind: SpecEdge['kind'],
  reason: string,
  path?: string,
): SpecEdge => ({
  id: shortHash([fromSpecId, toSpecId, kind, path ?? '']),
  fromSpecId,
  toSpecId,
  kind,
  reason,
  ...(path !== undefined && { path }),
  editable: kind === 'manual',
});

function invalidGraph(graph: ProjectDependencyGraph): ProjectDependencyGraphError {
  const titles = new Map(graph.nodes.map(({ specId, title }) => [specId, title]));
  // A circle lists its first spec again at the end, which gives "Aa -> Bb -> Aa". An id without a
  // node is shown as it is.
  const cycles = graph.cycles.map((cycle) => cycle.map((id) => titles.get(id) ?? id).join(' -> '));
  const count = counted(cycles.length, 'cycle');
  return new ProjectDependencyGraphError(
    `The project dependency graph contains ${count}: ${cycles.join('; ')}. Remove or change a prerequisite before running.`,
    graph,
  );
}
