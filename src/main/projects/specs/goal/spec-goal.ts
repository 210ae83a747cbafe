/*
 * Assembles the prompt for building one spec from sections that are rendered independently out of
 * the same sources. Sections that come out empty are dropped, and the rest are joined with blank
 * lines, with the fixed instructions last. Long inputs are bounded section by section, so a huge
 * spec cannot push out the contract or the instructions. Nothing is read from disk or stored here;
 * the caller supplies all the data.
 */
import type { Project, ProjectSpec, SpecCompletionContract } from '#shared/records/project';

import type { SkillDocument } from '../../texts/completion-contract';
import { joinParts, memoryParts } from '../../texts/memory-parts';
import { boundedBlock } from './bounded-block';
import { buildSkillsPrompt } from './skills-section';

/** What parts of the goal may take, in characters. */
const LIMITS = {
  description: 4000,
  requirements: 24_000,
  buildOrder: 20_000,
  memory: 4000,
  skills: 12_000,
  fileName: 100,
  title: 140,
} as const;
/**
 * Counts files, unlike the limits above, which count characters.
 */
const MAX_FILES = 300;

interface GoalSources {
  readonly project: Pick<Project, 'name' | 'description' | 'memory'>;
  /**
   * The id finds this spec among `allSpecs`; the file name tells the agent where the full text is.
   */
  readonly spec: Pick<ProjectSpec, 'id' | 'fileName'>;
  /** The text of the spec. */
  readonly content: string;
  /** In the order of building. */
  readonly allSpecs: readonly ProjectSpec[];
  readonly skills: readonly SkillDocument[];
  /**
   * An empty list removes the whole section from the goal.
   */
  readonly rules: readonly string[];
  readonly contract: SpecCompletionContract;
  /** What the project's folder holds already. */
  readonly existingFiles: readonly string[];
}

/** Tells a coding agent all that it needs to build one spec of a project. */
export const buildSpecGoal = (sources: GoalSources): string =>
  [
    brief(sources),
    requirements(sources),
    buildOrder(sources),
    memory(sources),
    existingFiles(sources),
    buildSkillsPrompt(sources.skills, LIMITS.skills).trimEnd(),
    rules(sources),
    contract(sources),
    INSTRUCTIONS,
  ]
    .filter(Boolean)
    .join('\n\n');

/**
 * This and the other constants below are read when `buildSpecGoal` runs, not when it is defined.
 * Calling it while this module is still loading would throw.
 */
const brief = ({ project: { name, description } }: GoalSources): string => {
  // `boundedBlock` trims, so a description of mere spaces becomes empty and gets the fallback,
  // just as a missing one does.
  const text =
    boundedBlock(description ?? '', LIMITS.description) ||
    'No additional project-level description was provided.';
  return `# Project brief\nName: ${name}\nDescription: ${text}`;
};

/**
 * The heading names the source file because a cut text refers the agent to the markdown file for
 * the rest.
 */
const requirements = ({ spec: { fileName }, content }: GoalSources): string =>
  `# Requirements to implement (read-only source: ${fileName})\n\n${boundedBlock(content, LIMITS.requirements)}`;

/**
 * Lists the specs in the order given, without sorting, so the caller's order is what the agent is
 * told to follow.
 */
function buildOrder({ allSpecs, spec }: GoalSources): string {
  // The id is compared before the status, so the spec being built is marked current even if its
  // status is already done.
  const marker = ({ id, status }: ProjectSpec) => {
    if (id === spec.id) return 'current';
    return status === 'done' ? 'already implemented' : 'planned';
  };
  // With names and titles cut, a line stays near 270 characters at its longest, so about seventy
  // such lines fit into the 20,000 of the build order.
  const lines = allSpecs.map((each, place) => {
    const fileName = each.fileName.slice(0, LIMITS.fileName);
    return `${place + 1}. ${fileName} - ${each.title.slice(0, LIMITS.title)} (${marker(each)})`;
  });
  // Numbers come from the position in the list, starting at 1, and the text is cut at the end, so
  // it is the later specs that drop out.
  const order = boundedBlock(lines.join('\n'), LIMITS.buildOrder);
  return `# Full project context
This project is described across ordered markdown spec files. Build in this order and do not jump ahead.
Current build order:
${order || 'This is the only spec file so far.'}`;
}

/** What people have added comes first: every build has to follow it. */
function memory({ project, allSpecs }: GoalSources): string {
  // The titles let `memoryParts` tell the sections of built specs from other text.
  const titles = allSpecs.map(({ title }) => title);
  // False sorts before true, so parts without a `builtSpec` lead. The sort is stable and keeps the
  // order within both groups: a `db` section followed by "Use tabs." comes out with "Use tabs."
  // first.
  const parts = memoryParts(project.memory ?? '', titles).toSorted(
    (one, other) => Number(one.builtSpec !== undefined) - Number(other.builtSpec !== undefined),
  );
  // The bound is applied after sorting, because it cuts the end: notes about built specs are lost
  // before what people wrote.
  const text = boundedBlock(joinParts(parts), LIMITS.memory);
  return (
    text &&
    `# Project memory (what earlier specs in this build actually implemented)
A short summary the agent wrote after finishing each earlier spec. Use it to integrate with existing work instead of re-discovering or re-implementing it.

${text}`
  );
}

/**
 * Never empty, unlike the memory or the rules: a project without files gets the advice to set up
 * one root instead.
 */
function existingFiles({ existingFiles: files }: GoalSources): string {
  if (files.length === 0) {
    return '# Existing implementation files\nNone yet. Establish one coherent application root and keep every later spec inside it.';
  }
  // The slice is a copy, so adding the omission line leaves the caller's array alone. 400 files
  // give 300 paths and that one line; exactly 300 give no such line.
  const lines = files.slice(0, MAX_FILES);
  if (files.length > MAX_FILES) {
    lines.push(
      '... additional files omitted; inspect only the directory relevant to the active spec.',
    );
  }
  return `# Existing implementation files (canonical; reuse these paths)\n${lines.join('\n')}`;
}

const bulletList = (items: readonly string[]): string =>
  items.map((item) => `- ${item}`).join('\n');

const rules = ({ rules: texts }: GoalSources): string =>
  texts.length > 0
    ? `# Project rules (must follow, inherited from root to this project)\n${bulletList(texts)}`
    : '';

/**
 * Missing paths or commands are replaced by a sentence, so those lists are not blank, whereas
 * missing symbols take their heading with them.
 */
function contract({ contract: terms }: GoalSources): string {
  const paths = terms.expectedPaths.map(({ path }) => path);
  const symbols = terms.requiredSymbols.map(({ kind, name }) => `${kind} ${name}`);
  const deliverables = paths.length > 0 ? paths : [NO_PATHS];
  const commands =
    terms.verificationCommands.length > 0 ? terms.verificationCommands : [NO_COMMAND];
  // Joined with single line breaks to stay one section; blank lines separate sections in the whole
  // goal.
  return [
    '# Completion contract (independently verified after you finish)',
    `Contract: ${terms.contractId}`,
    `Expected deliverables:\n${bulletList(deliverables)}`,
    ...(symbols.length > 0 ? [`Required symbols:\n${bulletList(symbols)}`] : []),
    `Required verification commands (run these successfully before finish):\n${bulletList(commands)}`,
    'The completion decision comes from persisted filesystem and command evidence, not your finish message.',
  ].join('\n');
}

const NO_PATHS =
  'No exact output paths were objectively extractable; at least one durable, non-empty implementation file is still required.';
const NO_COMMAND = 'Run a targeted build or test command when the workspace provides one.';

const INSTRUCTIONS = `# Instructions
- NEVER write, patch, rename or delete anything under \`specs/\` or \`skills/\`. Those are read-only requirements and instructions; every attempt is refused. Your output goes in implementation files (normally under the existing application root).
- Implement ONLY what this specification describes; the other specs are implemented in their own steps.
- Build one coherent application. Reuse and patch the canonical files produced by earlier specs; NEVER create a second app root or parallel copies of entry points, pages, styles, manifests, or configuration files.
- The current request already contains the active spec, project file tree, ordered specs, memory, rules, skills, and the canonical implementation-file list. Do not list or reread them unless a specific omitted detail is required.
- Before editing, inspect only the existing implementation file directly relevant to this spec. Prefer one targeted read followed by a patch.
- The active specification is included above. Only if it is explicitly marked as truncated, read its markdown file once for the remaining requirements.
- If there are no implementation files yet, start by creating the minimum root build/configuration file required by this specification.
- Minimize agent turns: do not rediscover supplied context, do not recreate directories that already exist, combine each coherent change into one write/patch, then run one targeted verification.`;
