/** What the user can begin a project's memory with. */
export const GUIDELINE_SECTIONS = [
  {
    key: 'architecture',
    label: 'Architecture Rules',
    text: `## 🏗️ Architecture & Framework Rules
- Keep a clear separation between the entry points (API routes, controllers, UI), business logic, and data access.
- Follow the conventions of the project's framework: <name the framework and version>.
- Keep modules small and focused; one responsibility per class or file.`,
  },
  {
    key: 'banned',
    label: 'Banned Libraries',
    text: `## 🚫 Banned Libraries & Anti-Patterns
- Do not add a new dependency when the standard library or an existing dependency already does the job.
- Do not use: <list libraries or patterns this project avoids>.
- No hard-coded configuration values; read them from configuration or the environment.`,
  },
  {
    key: 'codestyle',
    label: 'Coding Standards',
    text: `## 💅 Coding Standards
- Follow the project's existing formatting and naming conventions.
- Public functions and APIs have explicit types (where the language has them) and clear names.
- Every new behaviour comes with a test; test names describe the behaviour.`,
  },
  {
    key: 'security',
    label: 'Security Policies',
    text: `## 🔐 Security Directives
- Never log secrets, API keys, passwords or authentication tokens.
- Validate every inbound request payload before using it.
- Keep secrets out of source control; read them from the environment or a secret store.`,
  },
] as const;

export type GuidelineKey = (typeof GUIDELINE_SECTIONS)[number]['key'];

export function withGuidelines(text: string, key: GuidelineKey): string {
  const section = GUIDELINE_SECTIONS.find((each) => each.key === key)?.text ?? '';
  return [text.trim(), section].filter(Boolean).join('\n\n');
}

/**
 * The user's text with what builds did to the memory meanwhile: the sections that they added are
 * there, and those that they took away are gone unless the user changed them. `read` is what the
 * user began with.
 */
export function withBuildSections(edited: string, read: string, stored: string): string {
  if (stored.trim() === read.trim()) return edited.trim();
  const mine = sectionsOf(edited);
  const before = sectionsOf(read);
  const now = sectionsOf(stored);
  const kept = mine.filter((section) => !before.includes(section) || now.includes(section));
  const added = now.filter((section) => !before.includes(section) && !mine.includes(section));
  return [...kept, ...added].join('\n\n');
}

/** Each begins with a heading of the second level, but for what stands above the first one. */
const sectionsOf = (memory: string): string[] =>
  memory
    .split(/\n\s*\n(?=## )/)
    .map((section) => section.trim())
    .filter(Boolean);
