/** What a prompt can name with "@", in the order in which it is offered. */
export const MENTION_KINDS = ['workflow', 'app', 'template', 'connector'] as const;
export type MentionKind = (typeof MENTION_KINDS)[number];

/** Something that can be named. */
export interface MentionItem {
  readonly kind: MentionKind;
  readonly id: string;
  readonly title: string;
  readonly subtitle?: string;
  /** False for what is disabled or not ready. It can be named all the same. */
  readonly available: boolean;
}

/** Remembers which item a name in a prompt stands for. */
export interface MentionRef {
  readonly kind: MentionKind;
  readonly id: string;
  /** The text in the prompt: "@" and the title that the item had then. */
  readonly label: string;
}

/** What an item is now, in words for the agent. */
export interface ResolvedMention {
  readonly kind: MentionKind;
  readonly id: string;
  readonly title: string;
  /** Markdown. */
  readonly detail: string;
  /** The item no longer exists. */
  readonly missing?: boolean;
}

/** The most references that are described for one prompt. */
export const MENTION_MAX_REFS = 20;

export const MENTION_KIND_LABELS: Readonly<Record<MentionKind, string>> = {
  app: 'App',
  workflow: 'Workflow',
  template: 'Template',
  connector: 'Connector',
};

export function isSameItem(
  one: Pick<MentionItem, 'kind' | 'id'>,
  other: Pick<MentionItem, 'kind' | 'id'>,
): boolean {
  return one.kind === other.kind && one.id === other.id;
}
