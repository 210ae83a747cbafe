/*
 * Cleans up Markdown that a model wrote from a template and adds the parts it lacks, for specs and
 * for skills. Both entry points first replace or drop leftover placeholders section by section,
 * then make sure of a title, and at last append missing parts at the end. Headings are found
 * through specLines, so number signs in a code block neither split a section nor count as one.
 * Everything works on strings and returns a new one.
 */
import { isAcceptanceHeading, isRequirementsHeading } from './acceptance-criteria';
import { type SpecLine, specLines } from './spec-lines';

/**
 * The first pattern also fits an empty text, so a blank line counts as a placeholder, and a
 * section of blank lines as empty.
 */
const PLACEHOLDERS = [
  /^(?:\.{2,}|…+)?$/,
  /^(?:one sentence|when to use)\.?$/i,
  /^replace this(?:\s+with.*)?$/i,
  /^describe (?:the|how|what|when)\b.*$/i,
];

/** Whether a line only shows where something was to be written. */
export function isGeneratedPlaceholderLine(line: string): boolean {
  // The marks are taken off from the outside in: `- [ ] ...` loses its bullet, then its checkbox,
  // and the dots that stay are a placeholder.
  const text = line
    .trim()
    .replace(/^>\s*/, '')
    .replace(/^(?:[-*+]|\d+[.)])(?:\s+|$)/, '')
    .replace(/^\[[ x]\](?:\s+|$)/i, '')
    .trim();
  return PLACEHOLDERS.some((pattern) => pattern.test(text));
}

const summaryOf = (title: string, intent: string): string =>
  `> Deliver the ${title} capability as part of ${intent}.`;

/** What stands in a section that a model left empty. The first whose heading fits is taken. */
const FILLINGS: readonly {
  readonly fits: (heading: string) => boolean;
  readonly text: (title: string, intent: string) => string;
}[] = [
  {
    fits: (heading) => /\bgoal\b/i.test(heading),
    text: (title, intent) => `Deliver a complete, integrated ${title} capability for ${intent}.`,
  },
  {
    // Headings on acceptance or testing are kept out here, as this entry would otherwise be asked
    // before the one for acceptance.
    fits: (heading) => isRequirementsHeading(heading) && !/acceptance|testing/i.test(heading),
    text: (title) =>
      `- Implement ${title} in the declared workspace files and integrate it with the existing project.\n- Preserve the selected stack, established architecture, security boundaries, and earlier specification contracts.`,
  },
  {
    fits: isAcceptanceHeading,
    text: (title) =>
      `- The ${title} behavior is available through the declared implementation paths and works with the existing project.\n- The smallest relevant build or automated verification command completes successfully after the change.`,
  },
  {
    fits: (heading) => /\bnotes?\b/i.test(heading),
    text: () =>
      '- Reuse the canonical project structure and keep changes focused on this specification.',
  },
];

/** Takes out what a model only copied from its template, and fills the sections that lose all by it. */
export function removeGeneratedPlaceholders(
  content: string,
  title: string,
  intent: string,
  summary = summaryOf(title, intent),
): string {
  // Sections are flat: a deeper heading starts one of its own, and its text does not count for the
  // heading above it.
  const [opening, ...sections] = inSections(specLines(content));
  const texts = opening ? [withoutPlaceholders(opening.body, summary)] : [];
  for (const { head, body } of sections) {
    // A code line is substance even when it is blank or just dots. Its language is '' behind a
    // bare fence, hence the comparison with undefined.
    const hasSubstance = body.some(
      ({ text, code }) => code !== undefined || !isGeneratedPlaceholderLine(text),
    );
    const heading = head?.text ?? '';
    if (hasSubstance) {
      // One real line is enough to keep the whole body, other placeholder lines included; only an
      // empty quote is still replaced.
      texts.push([heading, ...body.map(({ text }) => refilled(text, summary))].join('\n'));
    } else if (head?.heading?.level === 1) {
      // A title stays even with nothing below it. Skills pass an empty summary and get the bare
      // heading.
      texts.push(summary ? `${heading}\n\n${summary}\n` : `${heading}\n`);
    } else {
      // An empty section that no filling fits is dropped together with its heading.
      const filling = FILLINGS.find(({ fits }) => fits(head?.heading?.title ?? ''));
      if (filling) texts.push(`${heading}\n\n${filling.text(title, intent)}\n`);
    }
  }
  return texts
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

interface Section {
  readonly head?: SpecLine;
  readonly body: SpecLine[];
}

/** The first has no heading. */
function inSections(lines: readonly SpecLine[]): Section[] {
  // Takes what stands before the first heading, and exists for an empty text too.
  const sections: Section[] = [{ body: [] }];
  for (const line of lines) {
    if (line.heading) sections.push({ head: line, body: [] });
    else sections.at(-1)?.body.push(line);
  }
  return sections;
}

/**
 * Refilling comes before filtering, so an empty quote becomes the summary instead of being
 * dropped. Blank lines are kept, as they part the paragraphs.
 */
const withoutPlaceholders = (lines: readonly SpecLine[], summary: string): string =>
  lines
    .map(({ text, code }) => ({ text: refilled(text, summary), code }))
    .filter(
      ({ text, code }) => code !== undefined || !text.trim() || !isGeneratedPlaceholderLine(text),
    )
    .map(({ text }) => text)
    .join('\n');

/** An empty quote is the place of the summary. */
const refilled = (line: string, summary: string): string =>
  line.startsWith('>') && isGeneratedPlaceholderLine(line) ? summary : line;

/**
 * The whole title has to match, in whatever letter case and at whatever level. `Requirements` is
 * not found by `Requirement`, so callers ask for both.
 */
export function hasSection(content: string, name: string): boolean {
  const wanted = name.toLowerCase();
  return specLines(content).some(({ heading }) => heading?.title.toLowerCase() === wanted);
}

/** Gives a spec of a model whatever of the usual parts it lacks. */
export function ensureProfessionalSpecKit(
  content: string,
  givenTitle: string,
  givenIntent: string,
): string {
  const title = givenTitle.trim() || 'Project capability';
  // The intent is put into single lines of Markdown, so its line breaks become spaces; it is cut
  // to 500 characters, and a blank one gives way to the title.
  const intent = givenIntent.replace(/\s+/g, ' ').trim().slice(0, 500) || title;
  // Placeholders go first: the checks below would otherwise take a section that holds nothing but
  // dots for a present one.
  let spec = withTitle(removeGeneratedPlaceholders(content, title, intent), title);
  // A quoted line with words anywhere in the text counts as the summary, also one that was just
  // filled in.
  if (!/^>\s+\S/m.test(spec)) spec += `\n\n${summaryOf(title, intent)}`;
  if (!hasSection(spec, 'Goal')) {
    spec += `\n\n## Goal\n\nDeliver a complete, integrated ${title} capability for ${intent}.`;
  }
  if (!hasSection(spec, 'Requirement') && !hasSection(spec, 'Requirements')) {
    spec += `\n\n## Requirements\n\n- Implement ${title} according to the project request and integrate it with the existing workspace.\n- Preserve established architecture, security boundaries, and conventions from earlier specifications.`;
  }
  if (!hasSection(spec, 'Notes')) {
    spec += `\n\n## Notes\n\n- Keep the implementation focused on this specification and reuse existing project structures.`;
  }
  return `${spec}\n`;
}

export function ensureProfessionalSkillKit(content: string, givenTitle: string): string {
  const title = givenTitle.trim() || 'Project guidance';
  // A skill has no intent, so its title stands in for it. The empty summary makes empty quotes
  // blank, which leaves room for the line on when to use it.
  let skill = withTitle(removeGeneratedPlaceholders(content, title, title, ''), title);
  // Accepts the words with or without bold marks, in either letter case.
  if (!/^>\s*(?:\*\*)?when to use/im.test(skill)) {
    skill += `\n\n> **When to use:** Apply this guidance whenever ${title.toLowerCase()} is relevant to the active specification.`;
  }
  if (!hasSection(skill, 'Instruction') && !hasSection(skill, 'Instructions')) {
    skill += `\n\n## Instructions\n\n- Apply this guidance consistently while preserving the active specification and existing project architecture.`;
  }
  return `${skill}\n`;
}

/**
 * A first-level heading with words is enough, wherever it stands and whatever it says; the given
 * title is not compared with it. A `#` without words does not count, and the title is put in
 * front.
 */
const withTitle = (content: string, title: string): string =>
  specLines(content).some(({ heading }) => heading?.level === 1 && heading.title)
    ? content
    : `# ${title}\n\n${content}`;
