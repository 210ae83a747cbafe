import { DestroyRef, Injectable, effect, inject, signal } from '@angular/core';

import { isRecord } from '#shared/workflow/json-value';

import { ToastService } from '../../../services/toast';
import { readStored, writeStored } from '../../../services/stored-value';
import { type AppDraft, blankDraft, editableForm } from './app-draft';
import { OpenApp } from './open-app';

const KEY = 'orvane:app-builder:';
const PAUSE_MS = 800;

interface LocalDraft {
  /** The app as it was stored when these edits began. */
  readonly from: string;
  readonly at: string;
  readonly draft: AppDraft;
}

/**
 * Keeps the edits that are not stored on this computer, in case the window ends before they are. The
 * next visit offers them.
 */
@Injectable()
export class LocalDrafts {
  private readonly open = inject(OpenApp);
  private readonly toasts = inject(ToastService);
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Where the edits of this visit are kept. */
  private writtenKey: string | undefined;

  /** What an earlier visit left behind, until the user says what becomes of it. */
  readonly found = signal<LocalDraft | null>(null);

  constructor() {
    effect(() => {
      const draft = this.open.draft();
      const dirty = this.open.dirty();
      clearTimeout(this.timer);
      if (!draft) return;
      if (dirty) this.timer = setTimeout(() => this.write(draft), PAUSE_MS);
      else this.leave();
    });
    inject(DestroyRef).onDestroy(() => this.leave());
  }

  /** Whoever goes on has stored the edits, or was asked and gave them up. */
  leave(): void {
    clearTimeout(this.timer);
    if (this.writtenKey) localStorage.removeItem(this.writtenKey);
    this.writtenKey = undefined;
  }

  /** For an app that was just opened. */
  offer(): void {
    this.found.set(readLocalDraft(this.key()));
  }

  /** One edit: an undo leads back to what is stored. */
  restore(): void {
    const left = this.found();
    const now = this.open.draft();
    if (!left || !now) return;
    this.found.set(null);
    this.open.editing.replace({ ...left.draft, updatedAt: now.updatedAt });
    this.toasts.success('Your changes are back. Save to keep them.');
  }

  discard(): void {
    this.found.set(null);
    if (!this.writtenKey) localStorage.removeItem(this.key());
  }

  /** Whether the app was stored anew after these edits began. */
  isOutdated({ from }: LocalDraft): boolean {
    return from !== this.open.draft()?.updatedAt;
  }

  private write(draft: AppDraft): void {
    this.writtenKey = this.key();
    const left: LocalDraft = { from: draft.updatedAt, at: new Date().toISOString(), draft };
    writeStored(this.writtenKey, left);
  }

  private key(): string {
    return KEY + (this.open.selectedId() ?? 'new');
  }
}

/** Another version may have written it. */
function readLocalDraft(key: string): LocalDraft | null {
  const left = readStored(key);
  if (!isRecord(left) || !isRecord(left.draft) || !Array.isArray(left.draft.fields)) return null;
  try {
    const draft = { ...blankDraft(''), ...(left.draft as Partial<AppDraft>) };
    return {
      from: String(left.from ?? ''),
      at: String(left.at ?? ''),
      draft: { ...draft, ...editableForm(draft.fields, draft.layout) },
    };
  } catch {
    return null;
  }
}
