/*
 * Fills in for screens that are not built yet, with one component for several addresses. The
 * current address decides which hint and which link the empty state offers, and the navigation
 * catalog supplies the icon that belongs to it. The heading comes from the title of the activated
 * route. Hint and icon are computed from the address signal, so they follow when the address
 * changes while the component stays.
 */
import { Component, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';

import {
  PRIMARY_NAV_ITEMS,
  SECONDARY_NAV_ITEMS,
  isNavItemActive,
  normalizeNavPath,
} from '../kit/navigation/navigation-catalog';
import { PageHeaderComponent } from '../kit/page/page-header';
import { PageStateComponent } from '../kit/page/page-state';
import { CurrentRoute } from '../shell/current-route';

/**
 * Label and link together make the single action of the empty state, so they have to name the same
 * place.
 */
interface Meanwhile {
  /** What the screen will be for, and what helps until then. */
  readonly message: string;
  readonly label: string;
  readonly link: string;
}

/** By the first part of the address. */
const MEANWHILE: Readonly<Record<string, Meanwhile>> = {
  projects: {
    message:
      'Here agents will turn an idea into working software. Until then, a task can build one part at a time.',
    label: 'Go to tasks',
    link: '/tasks',
  },
  dashboards: {
    message:
      'Here the figures that matter to you will share a page. Until then, see what your agents did.',
    label: 'Open analytics',
    link: '/analytics',
  },
  apps: {
    message:
      'Here a workflow will get a form that anyone can use. Until then, run workflows as tasks.',
    label: 'Go to workflows',
    link: '/workflows',
  },
  knowledge: {
    message: 'Here your documents will answer questions. Until then, attach them to a task.',
    label: 'Go to tasks',
    link: '/tasks',
  },
  skills: {
    message:
      'Here you will teach agents how you like things done. Until then, say it in the text of a task.',
    label: 'Go to tasks',
    link: '/tasks',
  },
  settings: {
    message:
      'Here you will set Orvane up as you like it. Agents and what they may do have a page of their own.',
    label: 'Open agents',
    link: '/agents',
  },
  support: {
    message:
      'Here you will follow the problems that you reported. Until then, the logs tell what happened.',
    label: 'Open logs',
    link: '/logs',
  },
};

/**
 * Used for an address whose first part has no entry above, so that the page still offers a way on.
 */
const ELSEWHERE: Meanwhile = {
  message: 'This screen comes with a later version of Orvane.',
  label: 'Go to Home',
  link: '/home',
};

/** Holds the place of a screen that is still to be built. A search for its name lists them all. */
@Component({
  selector: 'qx-coming-screen',
  imports: [PageHeaderComponent, PageStateComponent],
  template: `
    <qx-page-header [title]="title() ?? ''" />
    <qx-page-state
      kind="empty"
      title="Coming soon"
      [icon]="icon()"
      [message]="meanwhile().message"
      [actionLabel]="meanwhile().label"
      [actionLink]="meanwhile().link"
    />
  `,
  styles: `
    /* Where a screen fills the content area it brings its own margins. */
    :host-context(.filled) {
      padding: var(--qx-space-6);
    }

    qx-page-state {
      margin-top: 14vh;
    }
  `,
})
export class ComingScreenComponent {
  private readonly route = inject(CurrentRoute);
  /**
   * The title is an observable, so the signal can be undefined at first, and the template then
   * puts an empty string in its place.
   */
  protected readonly title = toSignal(inject(ActivatedRoute).title);
  /**
   * The path begins with a slash, so the first piece of the split is empty and is skipped:
   * '/projects/7' gives 'projects', and the rest has no influence. The record's type promises a
   * value for whatever string is looked up, yet a missing key gives undefined, which is what the
   * fallback catches.
   */
  protected readonly meanwhile = computed(() => {
    const [, screen = ''] = normalizeNavPath(this.route.url()).split('/');
    return MEANWHILE[screen] ?? ELSEWHERE;
  });
  /**
   * Primary items are searched before secondary ones, and the first active one wins. Without a
   * match the icon is undefined.
   */
  protected readonly icon = computed(
    () =>
      [...PRIMARY_NAV_ITEMS, ...SECONDARY_NAV_ITEMS].find(({ path }) =>
        isNavItemActive(path, this.route.url()),
      )?.icon,
  );
}
