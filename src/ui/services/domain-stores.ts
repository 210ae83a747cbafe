import { InjectionToken, type Signal, inject, signal } from '@angular/core';

import { ProviderStore } from './provider-store';

/** What the frame and the kit read of the user's records. */
export interface DomainStores {
  readonly providers: {
    readonly providers: Signal<readonly unknown[]>;
    readonly loaded: Signal<boolean>;
    /** An agent has what it needs to run, and a model that was tested. */
    readonly isAgentConfigured: Signal<boolean>;
    load(): Promise<void>;
  };
  readonly knowledge: {
    readonly documents: Signal<readonly { readonly index?: { readonly status: string } | null }[]>;
  };
  readonly workflows: { readonly workflows: Signal<readonly unknown[]> };
  readonly apps: { readonly apps: Signal<readonly unknown[]> };
}

/** Nothing is known of other records until their stores stand here too. */
export const DOMAIN_STORES = new InjectionToken<DomainStores>('DomainStores', {
  factory: () => ({
    providers: inject(ProviderStore),
    knowledge: { documents: signal([]) },
    workflows: { workflows: signal([]) },
    apps: { apps: signal([]) },
  }),
});
