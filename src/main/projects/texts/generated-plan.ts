/*
 * Turns an untyped model answer into a plan whose fields are present and limited in size. The
 * answer is unwrapped first, then name, rules and files are read leniently: values of the wrong
 * shape are skipped and do not throw here. Specs then pass through three steps that fill in
 * sections, files to write and acceptance criteria, while skills need only one. The user's prompt
 * serves as a fallback for the name and as a hint for the specs.
 */
import { startOf } from '#shared/text/start-of';
import { textOf } from '#shared/workflow/drafting/loose-values';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';

import { ensureAcceptanceCriteria } from './acceptance-criteria';
import { ensureImplementationFiles, type ProjectLayout } from './implementation-files';
import { ensureProfessionalSkillKit, ensureProfessionalSpecKit } from './spec-kit';

/** A project as a model planned it, complete enough to be built. */
export interface GeneratedProjectPlan {
  readonly name: string;
  readonly description: string;
  readonly rules: readonly string[];
  /** None when the model wrote nothing of use. */
  readonly specs: readonly GeneratedFile[];
  readonly skills: readonly GeneratedFile[];
}

export interface GeneratedFile {
  readonly title: string;
  readonly content: string;
}

const MAX_FILES = 250;
const MAX_RULES = 50;

const DEFAULT_RULES = [
  'Keep all implementation inside the canonical workspace paths declared by each specification.',
  'Verify every acceptance criterion before marking a specification complete.',
];

/** Reads a plan out of whatever a model answered. `prompt` is what the user asked for. */
export function normalizeGeneratedProject(
  raw: unknown,
  prompt: string,
  layout: ProjectLayout = {},
): GeneratedProjectPlan {
  const plan = unwrapPlan(raw);
  const description = startOf(textOf(plan.description).trim(), 1000);
  const name = startOf(textOf(plan.name).trim() || deriveName(prompt), 300);
  // An empty `rules` list still wins over `aiRules`; only a missing or null one gives way.
  const rules = normRules(plan.rules ?? plan.aiRules);
  const intent = `${prompt}\n${description}`;
  return {
    name,
    description,
    rules: rules.length > 0 ? rules : DEFAULT_RULES,
    specs: normFiles(plan.specs, 'Spec').map(({ title, content }) => {
      // The order matters: the files go before the requirements heading, so the sections have to
      // be there first, and the criteria are ensured on the text that already lists the files.
      const complete = ensureProfessionalSpecKit(content, title, intent);
      const withFiles = ensureImplementationFiles(complete, title, intent, {
        projectName: name,
        ...layout,
      });
      return { title, content: ensureAcceptanceCriteria(withFiles) };
    }),
    skills: normFiles(plan.skills, 'Skill').map(({ title, content }) => ({
      title,
      content: ensureProfessionalSkillKit(content, title),
    })),
  };
}

/** Some models put the plan into another object. */
export function unwrapPlan(raw: unknown): JsonRecord {
  const answer = recordOf(raw);
  return answer.project == null ? answer : recordOf(answer.project);
}

/** Files without a text are left out. No two have the same title. */
export function normFiles(raw: unknown, label: string): GeneratedFile[] {
  const files = new Map<string, GeneratedFile>();
  for (const [place, item] of (Array.isArray(raw) ? raw : []).entries()) {
    // The fallback counts places in the raw list, so an item keeps its number when others before
    // it are dropped.
    const file = normFile(item, `${label} ${place + 1}`);
    if (!file?.content) continue;
    let { title } = file;
    // Numbers are put behind the original title, not the last try: "Auth", "Auth 2", "Auth 3". The
    // key is in lower case, so "auth" collides with "Auth".
    for (let number = 2; files.has(title.toLowerCase()); number++)
      title = `${file.title} ${number}`;
    files.set(title.toLowerCase(), { title, content: file.content });
    if (files.size === MAX_FILES) break;
  }
  return [...files.values()];
}

export function normFile(raw: unknown, fallbackTitle: string): GeneratedFile | null {
  if (!isRecord(raw)) return null;
  const title = textOf(raw.title).trim() || textOf(raw.name).trim();
  const content = [raw.content, raw.markdown, raw.body].map(textOf).find(Boolean)?.trim() ?? '';
  // A title alone still makes a file here, with empty content; `normFiles` is what leaves it out.
  if (!title && !content) return null;
  return { title: startOf(title || fallbackTitle, 200), content };
}

export function normRules(raw: unknown): string[] {
  const rules = new Map<string, string>();
  for (const item of Array.isArray(raw) ? raw : []) {
    const rule = startOf(textOf(item).trim(), 500);
    // Compared after cutting and without regard to case; the first spelling stays.
    const key = rule.toLowerCase();
    if (rule && !rules.has(key)) rules.set(key, rule);
    if (rules.size === MAX_RULES) break;
  }
  return [...rules.values()];
}

export function deriveName(prompt: string): string {
  // The limit drops what follows the sixth word. A blank prompt splits into one empty string,
  // hence the check below.
  const name = prompt.trim().split(/\s+/, 6).join(' ');
  if (!name) return 'Generated Project';
  return name.length > 60 ? `${startOf(name, 57)}…` : name;
}
