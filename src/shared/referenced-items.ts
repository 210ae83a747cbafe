import { MENTION_KIND_LABELS, type ResolvedMention } from '#shared/records/mention';

const INTRODUCTION = `

---
## Referenced items
The prompt above mentions the following by name. This is their current definition, read from this installation.

`;

const MISSING =
  '_This item was referenced by name but no longer exists. Do not assume its contents._';

/** The prompt with what the names in it stand for. */
export function appendReferencedItems(text: string, items: readonly ResolvedMention[]): string {
  if (items.length === 0) return text;
  const described = items.map(
    ({ kind, title, detail, missing }) =>
      `### ${MENTION_KIND_LABELS[kind]}: ${title}\n${missing ? MISSING : detail}`,
  );
  return `${text.trimEnd()}${INTRODUCTION}${described.join('\n\n')}\n`;
}
