import { Service, inject } from '@angular/core';
import { type Navigation, Router } from '@angular/router';

/** How a list was when the user left it. */
interface LeftList {
  readonly filters: Readonly<Record<string, string>>;
  readonly page: number;
  readonly pageSize: number;
  /** The one that the user left for. */
  readonly record: string | undefined;
}

const addressOf = (url: Navigation['finalUrl']): string => url?.toString().split('?')[0] ?? '';

/** Lists as they were left for one of their records: who comes back from there goes on where they were. */
@Service()
export class LeftLists {
  private readonly router = inject(Router);
  private readonly lists = new Map<string, LeftList>();

  /** For a list that is being made: how it was, and a function that says how it is when it ends. */
  enter(): [before: LeftList | undefined, leave: (list: LeftList) => void] {
    const arrival = this.router.currentNavigation() ?? this.router.lastSuccessfulNavigation();
    const address = addressOf(arrival?.finalUrl);
    const isBack = addressOf(arrival?.previousNavigation?.finalUrl).startsWith(`${address}/`);
    const before = isBack ? this.lists.get(address) : undefined;
    this.lists.delete(address);
    const leave = (list: LeftList): void => {
      const next = addressOf(this.router.currentNavigation()?.finalUrl);
      if (next.startsWith(`${address}/`)) this.lists.set(address, list);
    };
    return [before, leave];
  }
}
