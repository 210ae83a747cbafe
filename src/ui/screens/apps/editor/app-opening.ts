import { Injectable, inject, signal } from '@angular/core';

import type { AppDefinition, AppFormDefinition } from '#shared/records/app';
import type { MarketplaceSourceLock } from '#shared/records/marketplace';

import { MarketplaceService } from '../../../kit/marketplace/marketplace';
import { AppStore } from '../../../services/app-store';
import { failureText } from '../../../services/failure-text';
import { WorkflowStore } from '../../../services/workflow-store';
import { type AppDraft, blankDraft, draftOf } from './app-draft';
import { LocalDrafts } from './local-drafts';
import { OpenApp } from './open-app';

const NOT_FOUND = 'It may have been deleted. Your other apps are not affected.';

/** An app with its form, as they are stored. */
export interface StoredApp {
  readonly app: AppDefinition;
  readonly form: AppFormDefinition | undefined;
}

/** Brings the app into the page that its address names. */
@Injectable()
export class AppOpening {
  private readonly open = inject(OpenApp);
  private readonly drafts = inject(LocalDrafts);
  private readonly store = inject(AppStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly marketplace = inject(MarketplaceService);

  /** Why the app of this address is not here. */
  readonly failure = signal('');
  /** Says whether the publisher of an installed app forbids to edit it. */
  readonly sourceLock = signal<MarketplaceSourceLock | null>(null);
  /** The open app as it was stored when this page last heard of it. */
  stored: AppDraft | undefined;

  /** An address without an id is that of a new app. */
  async followRouteChange(id: string | undefined): Promise<void> {
    if (id ? id === this.open.selectedId() : this.open.isNew()) return;
    this.drafts.leave();
    this.open.clear();
    this.stored = undefined;
    this.sourceLock.set(null);
    this.failure.set('');
    const { visit } = this.open;
    try {
      const stored = await this.loadAll(id);
      if (visit !== this.open.visit) return;
      if (stored) this.show(stored);
      else if (id) this.failure.set(NOT_FOUND);
      else this.open.load(null, null, blankDraft(this.firstWorkflow()));
      if (this.open.draft()) this.drafts.offer();
    } catch (error) {
      if (visit === this.open.visit) this.failure.set(failureText(error, NOT_FOUND));
    }
  }

  /** The app as it is stored now, with all others: one of them may share its form. */
  async readStored(id: string): Promise<StoredApp | undefined> {
    await Promise.all([this.store.load(), this.store.loadForms()]);
    const app = this.store.apps().find((each) => each.id === id);
    return app && { app, form: this.store.forms().find((form) => form.id === app.formId) };
  }

  /** Also when its app was refused: the change is this page's own, not one that was made elsewhere. */
  noteFormStored({ updatedAt }: AppFormDefinition): void {
    if (!this.stored) return;
    const [ofApp] = this.stored.updatedAt.split(' ');
    this.stored = { ...this.stored, updatedAt: `${ofApp} ${updatedAt}` };
  }

  private async loadAll(id: string | undefined): Promise<StoredApp | undefined> {
    // Without its category, an app can be edited too.
    this.store.loadCategories().catch(() => undefined);
    const [stored] = await Promise.all([
      id ? this.readStored(id) : undefined,
      this.workflows.load(),
    ]);
    return stored;
  }

  private show({ app, form }: StoredApp): void {
    const draft = draftOf(app, form);
    this.open.load(app.id, app.formId ?? form?.id ?? null, draft);
    this.stored = draft;
    void this.loadSourceLock(app.id);
  }

  private firstWorkflow(): string {
    return this.workflows.workflows().find(({ enabled }) => enabled)?.id ?? '';
  }

  /** Without an answer, the app can be edited. The main process refuses what it must. */
  private async loadSourceLock(id: string): Promise<void> {
    const lock = await this.marketplace.sourceLockInfo(id, 'APP').catch(() => null);
    if (this.open.selectedId() === id) this.sourceLock.set(lock);
  }
}
