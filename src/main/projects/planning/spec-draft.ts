/*
 * Builds the prompt that asks a model for a whole spec and turns its answer into the text to keep.
 * Both ends read the author's draft through authoredLines: the prompt quotes those lines, and
 * finalizeSpecDraft refuses an answer that lost the substance of one. Therefore both need the same
 * draft. An accepted answer gets its title and sections completed, and the front matter of the
 * draft is put back on top.
 */
import type { Project, ProjectSpec } from '#shared/records/project';
import { splitFrontMatter } from '#shared/skills/skill-file';
import { startOf } from '#shared/text/start-of';
import { isLongWord, wordsIn } from '#shared/text/words';

import { holdsPlaceholder } from '../specs/spec-templates';
import { ensureAcceptanceCriteria } from '../texts/acceptance-criteria';
import { ensureImplementationFiles, type ProjectLayout } from '../texts/implementation-files';
import { specLines } from '../texts/spec-lines';

/** What a model has to know to write a spec of which little stands there. */
export interface SpecDraftContext {
  readonly project: Pick<Project, 'name' | 'description' | 'aiRules'>;
  readonly spec: Pick<ProjectSpec, 'title' | 'fileName'>;
  /**
   * The raw text, with front matter and starter text still in it.
   */
  readonly draft: string;
  readonly siblings: readonly { readonly title: string; readonly summary: string }[];
  readonly existingFiles: readonly string[];
}

/**
 * In characters, counted after the code fence and front matter of the answer are gone.
 */
const SHORTEST_SPEC = 40;
/** The part of an author's longer words that must come back. */
const KEPT_WORDS = 0.6;

const bulletList = (items: readonly string[]): string[] => items.map((item) => `- ${item}`);

export function specDraftPrompt(context: SpecDraftContext): string {
  const { project, spec, siblings, existingFiles } = context;
  const { title, fileName } = spec;
  // Empty for a draft of nothing but starter text, headings and comments; the prompt then asks the
  // model to infer the scope from the title.
  const authored = authoredLines(context.draft);
  // Without content the heading goes too, along with the blank line before it.
  const section = (heading: string, content: readonly string[]) =>
    content.length > 0 ? ['', heading, ...content] : [];
  return [
    `Project: ${project.name}`,
    ...(project.description ? [`Description: ${project.description}`] : []),
    ...section('Project rules:', bulletList(project.aiRules)),
    ...section(
      'The other specifications. Do not repeat their work:',
      bulletList(siblings.map((sibling) => `${sibling.title}: ${sibling.summary}`)),
    ),
    ...(existingFiles.length > 0
      ? section('Files in the workspace:', existingFiles)
      : ['', 'The workspace has no source files yet.']),
    '',
    `Write the complete specification "${title}" (${fileName}) as Markdown.`,
    ...(authored.length > 0
      ? [
          'Its author wrote the lines below. Each statement is a requirement: keep its substance, and contradict none.',
          '---',
          ...authored,
          '---',
        ]
      : [
          'Its author gave only the title. Infer a focused, realistic scope from the project and from the other specifications.',
        ]),
    '',
    'It has these sections:',
    `- \`# ${title}\``,
    '- `## Goal`: one or two sentences',
    '- `## Requirements`: concrete bullet points that can be tested',
    '- `## Implementation Files`: a bullet list of the files that this specification creates or updates, as paths relative to the workspace in backticks, in the stack and layout of the existing files',
    '- `## Acceptance Criteria`: bullet points with outcomes that anybody can see pass or fail',
    '',
    'Answer with the Markdown only, without an introduction and without a code fence around it.',
  ].join('\n');
}

/** What an author wrote, without the starter text, headings and comments. */
export const authoredLines = (draft: string): string[] =>
  splitFrontMatter(draft)
    .body.split(/\r?\n/)
    .filter((line) => !/^\s*#{1,6}\s/.test(line))
    .map((line) =>
      line
        .trim()
        .replace(/^(?:[-*+]|\d+[.)])(?:\s+|$)/, '')
        .replace(/^>\s*/, '')
        .trim(),
    )
    .filter((line) => line && !holdsPlaceholder('spec', line) && !/^<!--.*-->$/.test(line));

/** The whole spec that a model's answer makes, or null when it is of no use. */
export function finalizeSpecDraft(
  answer: string,
  { project, spec: { title }, draft }: SpecDraftContext,
  layout: ProjectLayout,
): string | null {
  // Trimming comes first because both patterns hold only at the very start and end. Only a bare
  // fence or one marked markdown or md is taken off at the start.
  const document = answer
    .trim()
    .replace(/^```(?:markdown|md)?[ \t]*\r?\n/i, '')
    .replace(/\r?\n```$/, '');
  // Front matter that the model returns is dropped here; only that of the draft gets into the
  // result.
  const text = splitFrontMatter(document).body.trim();
  if (text.length < SHORTEST_SPEC || holdsPlaceholder('spec', text)) return null;
  // A first-level heading counts wherever it stands, but only if it has text.
  const hasTitle = specLines(text).some(({ heading }) => heading?.level === 1 && heading.title);
  const titled = hasTitle ? text : `# ${title}\n\n${text}`;
  // Taken before the missing sections are added, so that words in those cannot pass for something
  // the model kept.
  const substance = normalize(titled);
  // One lost line is enough to refuse the answer. A draft without authored lines refuses nothing.
  if (!authoredLines(draft).every((line) => isKeptInSubstance(line, substance))) return null;
  const hint = `${project.name}\n${project.description ?? ''}`;
  const complete = ensureAcceptanceCriteria(ensureImplementationFiles(titled, title, hint, layout));
  // It says what has to be built first.
  const { frontMatter } = splitFrontMatter(draft);
  // Null means that the draft has no front matter, and then the text starts with the spec itself.
  const top = frontMatter === null ? '' : `---\n${frontMatter}\n---\n\n`;
  return `${top}${complete.trimEnd()}\n`;
}

/**
 * Marks become blanks, not nothing, so that words on both sides of one do not run together.
 */
const normalize = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[`*_>#]/g, ' ')
    .replace(/\s+/g, ' ');

/** A model may say it in other words, and leave nothing out. */
function isKeptInSubstance(line: string, substance: string): boolean {
  // Short words are left out, as they are found in almost any text. With three long words two must
  // come back, since 3 × 0.6 is 1.8; with two, both must. A line without long words passes, as 0
  // >= 0.
  const words = [...wordsIn(line)].filter((word) => isLongWord(word, 4));
  // Looks for a part of the text, not a whole word, so "product" is found in "products". Words of
  // only a-z and digits are looked for whole. Others lose up to two letters but keep at least
  // four: "товары" becomes "това".
  const kept = words.filter((word) => substance.includes(withoutEnding(word)));
  return kept.length >= words.length * KEPT_WORDS;
}

/** In many languages other than English, words in another place of a sentence end differently. */
const withoutEnding = (word: string): string =>
  /^[a-z0-9]+$/.test(word) ? word : word.slice(0, Math.max(4, word.length - 2));

/** The first line that says something. */
export function summarizeSpec(content: string): string {
  // Marks of headings, quotes and lists go before the length is measured, so they do not help a
  // line over the limit of 20.
  const lines = content.split('\n').map((line) => line.replace(/^[>#\s*-]+/, '').trim());
  // When no line is long enough, the summary is made from an empty string.
  return startOf(lines.find((line) => line.length > 20) ?? '', 200);
}
