import { InjectionToken, type Signal, signal } from '@angular/core';

/** What the tours read of the user's records. */
export interface DomainStores {
  readonly knowledge: {
    readonly documents: Signal<readonly { readonly index?: { readonly status: string } | null }[]>;
  };
  readonly workflows: { readonly workflows: Signal<readonly unknown[]> };
  readonly apps: { readonly apps: Signal<readonly unknown[]> };
}

/** Nothing is known of these records until their stores stand here. */
export const DOMAIN_STORES = new InjectionToken<DomainStores>('DomainStores', {
  factory: () => ({
    knowledge: { documents: signal([]) },
    workflows: { workflows: signal([]) },
    apps: { apps: signal([]) },
  }),
});
