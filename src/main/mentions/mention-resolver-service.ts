import {
  MENTION_KINDS,
  MENTION_MAX_REFS,
  type MentionItem,
  type MentionKind,
  type MentionRef,
  type ResolvedMention,
  isSameItem,
} from '#shared/records/mention';
import { counted } from '#shared/text/counted';
import { startOf } from '#shared/text/start-of';

import { createLogger } from '../core/logger';
import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { connectorToolService } from '../integrations/tools/connector-tool-service';
import { DESCRIBE_ITEM } from './describe-item';

const log = createLogger('mentions');

const MENTION_DETAIL_MAX_CHARS = 4000;
/** A cut at the end of a line may cost no more than the rest. */
const LEAST_KEPT = 0.6;

/** Knows what prompts can name with "@". It always reads: what was made a moment ago counts. */
export const mentionResolverService = {
  /** Of all kinds, unless some are given. */
  catalog: (kinds: readonly MentionKind[] = []): MentionItem[] =>
    MENTION_KINDS.filter((kind) => kinds.length === 0 || kinds.includes(kind)).flatMap((kind) =>
      LIST_ITEMS[kind]().map((item) => ({ ...item, kind })),
    ),

  /** What the items are now, each once. One that is gone is told too, as the prompt still names it. */
  resolve(refs: readonly MentionRef[]): ResolvedMention[] {
    return refs
      .slice(0, MENTION_MAX_REFS)
      .filter((ref, index, all) => all.findIndex((other) => isSameItem(ref, other)) === index)
      .map(describe);
  },
};

const LIST_ITEMS: Readonly<Record<MentionKind, () => Omit<MentionItem, 'kind'>[]>> = {
  workflow: () =>
    workflowRepo.list().map(({ id, name, stepCount, enabled }) => ({
      id,
      title: name,
      subtitle: counted(stepCount, 'step'),
      available: enabled,
    })),
  app: () =>
    appRepo.list().map(({ id, name, description, enabled }) => ({
      id,
      title: name,
      subtitle: description || undefined,
      available: enabled,
    })),
  template: () =>
    appTemplateRepo.list().map(({ id, name, description, enabled, template }) => ({
      id,
      title: name,
      subtitle: description || template.format,
      available: enabled,
    })),
  connector: () =>
    connectorToolService.listConnectors().map(({ id, name, toolCount, status }) => ({
      id,
      title: name,
      subtitle: counted(toolCount, 'operation'),
      available: status === 'ready',
    })),
};

function describe({ kind, id, label }: MentionRef): ResolvedMention {
  try {
    const found = DESCRIBE_ITEM[kind](id);
    if (found) return { kind, id, title: found.title, detail: bounded(found.detail) };
  } catch (error) {
    log.warn('Could not resolve a mention', { kind, id, error });
  }
  return { kind, id, title: label || id, detail: '', missing: true };
}

function bounded(text: string): string {
  if (text.length <= MENTION_DETAIL_MAX_CHARS) return text;
  const start = startOf(text, MENTION_DETAIL_MAX_CHARS);
  const lineEnd = start.lastIndexOf('\n');
  const isNear = lineEnd > MENTION_DETAIL_MAX_CHARS * LEAST_KEPT;
  return `${isNear ? start.slice(0, lineEnd) : start}\n…(truncated)`;
}
