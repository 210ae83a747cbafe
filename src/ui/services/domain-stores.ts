import { InjectionToken, type Signal, signal } from '@angular/core';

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

/** Nothing is known of any record until the stores themselves stand here. */
export const DOMAIN_STORES = new InjectionToken<DomainStores>('DomainStores', {
  factory: () => ({
    providers: {
      providers: signal([]),
      loaded: signal(false),
      isAgentConfigured: signal(false),
      load: async () => undefined,
    },
    knowledge: { documents: signal([]) },
    workflows: { workflows: signal([]) },
    apps: { apps: signal([]) },
  }),
});
