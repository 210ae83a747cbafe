import type { IconName } from '../../icon/icons';

/** What a prompt can name with "@". */
export type MentionKind = 'app' | 'workflow' | 'template' | 'connector';

/** Something that can be named, as the main process lists it. */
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

export const MENTION_KIND_PLURAL_LABELS: Readonly<Record<MentionKind, string>> = {
  app: 'Apps',
  workflow: 'Workflows',
  template: 'Templates',
  connector: 'Connectors',
};

export const MENTION_KIND_ICONS: Readonly<Record<MentionKind, IconName>> = {
  app: 'apps',
  workflow: 'workflow',
  template: 'file',
  connector: 'link',
};

export function isSameItem(
  one: Pick<MentionItem, 'kind' | 'id'>,
  other: Pick<MentionItem, 'kind' | 'id'>,
): boolean {
  return one.kind === other.kind && one.id === other.id;
}
