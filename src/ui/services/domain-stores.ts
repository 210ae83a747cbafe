/*
 * Narrows three stores to a signal and a `load` each, behind one injection token. Readers depend
 * on this shape alone, so a provider for the token can put other objects in place of the real
 * stores.
 */
import { InjectionToken, type Signal, inject } from '@angular/core';

import type { AppDefinition } from '#shared/records/app';
import type { KnowledgeDocument } from '#shared/records/knowledge';
import type { WorkflowSummary } from '#shared/records/workflow';

import { AppStore } from './app-store';
import { KnowledgeStore } from './knowledge-store';
import { WorkflowStore } from './workflow-store';

/** What the home screen and the tours read of the user's records. */
export interface DomainStores {
  readonly knowledge: {
    readonly documents: Signal<readonly KnowledgeDocument[]>;
    load(): Promise<void>;
  };
  readonly workflows: {
    readonly workflows: Signal<readonly WorkflowSummary[]>;
    load(): Promise<void>;
  };
  readonly apps: {
    readonly apps: Signal<readonly AppDefinition[]>;
    load(): Promise<void>;
  };
}

/**
 * Used when no provider is given. Angular runs the factory in an injection context, which the
 * `inject` calls need.
 */
export const DOMAIN_STORES = new InjectionToken<DomainStores>('DomainStores', {
  factory: () => ({
    knowledge: inject(KnowledgeStore),
    workflows: inject(WorkflowStore),
    apps: inject(AppStore),
  }),
});
