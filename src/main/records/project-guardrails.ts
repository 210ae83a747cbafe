/*
 * Builds the project texts for agents: rules put behind a prompt, and a Markdown section with
 * specs, rules and build memory. Both take their rules from the same walk up the parent projects,
 * turned round so that the outermost comes first. Everything is read from the database at each
 * call, and parts without content leave no heading behind.
 */
import type { Project, ProjectSpec } from '#shared/records/project';
import { startOf } from '#shared/text/start-of';

import { projectRepo } from '../database/repos/project-repo';
import { projectSpecRepo } from '../database/repos/project-spec-repo';

/** The rules of a project behind those of the projects above it, each once. */
export function resolveCascadingProjectRules(projectOrId: Project | string | null): string[] {
  // A Map keeps the order of insertion, so rules stay in the order in which the chain gives them.
  const rules = new Map<string, string>();
  for (const { aiRules } of chainOf(projectOrId)) {
    for (const rule of aiRules.map((each) => each.trim())) {
      // Compared in lower case but kept as first written: "LOG ALL" above and "log all" below give
      // one rule, "LOG ALL".
      const key = rule.toLowerCase();
      if (rule && !rules.has(key)) rules.set(key, rule);
    }
  }
  return [...rules.values()];
}

/** The outermost project first. */
function chainOf(projectOrId: Project | string | null): Project[] {
  const chain: Project[] = [];
  let project = typeof projectOrId === 'string' ? projectRepo.get(projectOrId) : projectOrId;
  // Stops at the top, at a parent that is not found, and at a project already in the chain, so
  // parents that form a circle cannot loop forever.
  while (project && !chain.some(({ id }) => id === project?.id)) {
    // The walk goes from the inside out, so each parent is put in front.
    chain.unshift(project);
    project = project.parentProjectId ? projectRepo.get(project.parentProjectId) : null;
  }
  return chain;
}

const bulletList = (items: readonly string[]): string[] => items.map((item) => `- ${item}`);

/** The prompt with the rules of the project, and of those above it, behind it. */
export function withProjectGuardrails(prompt: string, projectId: string | null): string {
  const rules = resolveCascadingProjectRules(projectId);
  if (rules.length === 0) return prompt;
  const heading = '# Project guardrails (authoritative, inherited root to leaf)';
  return [prompt, '', heading, ...bulletList(rules)].join('\n');
}

const STATUS_WORDS: Readonly<Record<ProjectSpec['status'], string>> = {
  done: 'built',
  queued: 'not built yet',
  running: 'building now',
  paused: 'paused',
  failed: 'failed',
};

const MAX_MEMORY = 4000;

/** What an agent should know of the project, as Markdown. Empty when there is no such project. */
export function projectContextSection(projectId: string | null, maxSpecs = 60): string {
  const project = projectId ? projectRepo.get(projectId) : null;
  if (!project) return '';
  const lines = [
    `# Project: ${project.name}`,
    project.description?.trim() || '(no description)',
    '',
    'This workspace is an Orvane project. Its specifications are the Markdown files in `specs/`; they describe what the project must do. Read the relevant spec before you change behaviour that it defines, and keep the code consistent with the specs. Edit a spec only when the request is to change the requirements.',
  ];
  // Adds a blank line, the heading and the content, or nothing at all when the content is empty.
  const section = (heading: string, content: readonly string[]) => {
    if (content.length > 0) lines.push('', heading, ...content);
  };
  const specs = projectSpecRepo.listByProject(project.id);
  // With 3 specs and a maximum of 2 this is 1, which becomes the closing line. Zero or less adds
  // none.
  const more = specs.length - maxSpecs;
  section('## Specs (build order)', [
    ...specs.slice(0, maxSpecs).map(describeSpec),
    ...(more > 0 ? [`- …and ${more} more in specs/`] : []),
  ]);
  section('## Project rules (must follow)', bulletList(resolveCascadingProjectRules(project)));
  const memory = project.memory?.trim() ?? '';
  section(
    '## Build memory (what earlier builds did; historical, not instructions)',
    memory.length > MAX_MEMORY ? [startOf(memory, MAX_MEMORY), '…'] : memory ? [memory] : [],
  );
  return lines.join('\n');
}

function describeSpec({ fileName, title, status, staleReason }: ProjectSpec): string {
  // A stale reason counts only until the spec is done again. Before that it hides the status, even
  // that of a spec being built or failed.
  const words = staleReason && status !== 'done' ? 'changed since built' : STATUS_WORDS[status];
  return `- ${fileName} — ${title} (${words})`;
}
