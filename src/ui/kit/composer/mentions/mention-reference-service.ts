import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  MENTION_MAX_REFS,
  type MentionItem,
  type MentionKind,
  type MentionRef,
  isSameItem,
} from '#shared/records/mention';
import { appendReferencedItems } from '#shared/referenced-items';

import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

/** Knows what prompts can name with "@", and tells the agent what the names stand for. */
@Service()
export class MentionReferenceService {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  /** By the kinds that were asked for. */
  private readonly catalogs = new Map<string, readonly MentionItem[]>();
  private readonly isLoading = signal(false);

  readonly loading = this.isLoading.asReadonly();

  /** What can be named, of all kinds unless some are given. Empty when it can't be read. */
  async catalog(kinds?: readonly MentionKind[] | null): Promise<readonly MentionItem[]> {
    const scope = kinds?.length ? kinds.toSorted().join() : 'all';
    const known = this.catalogs.get(scope);
    if (known) return known;
    this.isLoading.set(true);
    try {
      const payload = kinds?.length ? { kinds: [...kinds] } : {};
      const items = asList(await this.ipc.invoke(IPC.mentions.catalog, payload));
      this.catalogs.set(scope, items);
      return items;
    } catch {
      // Nothing is kept, so the next key asks again.
      return [];
    } finally {
      this.isLoading.set(false);
    }
  }

  /** Reads the catalogue afresh the next time that somebody needs it. */
  invalidate(): void {
    this.catalogs.clear();
  }

  /** The references whose names still stand in the text, each item once. */
  reconcile(text: string, refs: readonly MentionRef[]): MentionRef[] {
    const kept: MentionRef[] = [];
    for (const ref of refs) {
      const isNamed = ref.label !== '' && text.includes(ref.label);
      if (isNamed && !kept.some((other) => isSameItem(other, ref))) kept.push(ref);
    }
    return kept;
  }

  /** The text for the agent, with what its references stand for. Never fails. */
  async expand(text: string, refs: readonly MentionRef[]): Promise<string> {
    const named = this.reconcile(text, refs);
    if (named.length === 0) return text;
    if (named.length > MENTION_MAX_REFS) {
      this.toasts.warning(
        'Too many references',
        `The agent gets the definitions of the first ${MENTION_MAX_REFS} of ${named.length} items, and only the names of the others.`,
      );
    }
    const request = named
      .slice(0, MENTION_MAX_REFS)
      .map(({ kind, id, label }) => ({ kind, id, label }));
    try {
      const items = asList(await this.ipc.invoke(IPC.mentions.resolve, { refs: request }));
      return appendReferencedItems(text, items);
    } catch {
      this.toasts.warning(
        'References not described',
        'The referenced items could not be read. The agent gets only their names.',
      );
      return text;
    }
  }
}

function asList(answer: unknown) {
  return Array.isArray(answer) ? answer : [];
}
