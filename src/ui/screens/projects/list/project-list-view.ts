/*
 * Sets up the project collection: its order, its search and status filter, and how it loads.
 * Records come from ProjectStore and states from ProjectProgress, which load side by side. The
 * order is frozen at each load, so rows keep their places while builds update them.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import type { Project } from '#shared/records/project';

import { Collection } from '../../../kit/collection/collection';
import { failureText } from '../../../services/failure-text';
import { ProjectStore } from '../../../services/project-store';
import { ProjectProgress } from './project-progress';
import { STATUS_OPTIONS } from './project-statuses';

/** The projects, last changed first. */
@Injectable()
export class ProjectListView extends Collection<Project, 'search' | 'status'> {
  constructor() {
    const store = inject(ProjectStore);
    const progress = inject(ProjectProgress);
    // Builds change their projects all the time. Nobody wants to press "Pause" on another one.
    const places = signal<ReadonlyMap<string, string>>(new Map());
    // The time noted at the last load counts first. A project that was added since has none and is
    // placed by its own updatedAt.
    const placeOf = ({ id, updatedAt }: Project) => places().get(id) ?? updatedAt;
    super({
      noun: 'project',
      records: computed(() =>
        store.masterProjects().toSorted((one, other) => compareTexts(placeOf(other), placeOf(one))),
      ),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: {
        search: {
          kind: 'search',
          label: 'Search projects',
          placeholder: 'Search by name, description or folder',
          text: ({ name, description, workspaceRoot }) =>
            [name, description ?? '', workspaceRoot].join(' '),
        },
        status: {
          kind: 'choice',
          label: 'Status',
          all: 'All statuses',
          options: STATUS_OPTIONS,
          // A project whose state has not arrived matches no status, so it shows only under “All
          // statuses”.
          matches: ({ id }, status) => progress.of(id)?.status === status,
        },
      },
      viewModeKey: 'projects-view-mode',
      load: async () => {
        const gaps = await loadProjects(store, progress);
        // Noted after loading, so this is the moment when rows may move.
        places.set(new Map(store.projects().map(({ id, updatedAt }) => [id, updatedAt])));
        return gaps;
      },
    });
  }
}

/**
 * Compares times as text, which follows time as long as they share one ISO format.
 */
const compareTexts = (one: string, other: string): number =>
  one === other ? 0 : one < other ? -1 : 1;

/** Projects without their states are better than none. */
async function loadProjects(store: ProjectStore, progress: ProjectProgress): Promise<string> {
  // allSettled waits for both, so one failure does not throw away the other's result.
  const [list, states] = await Promise.allSettled([store.loadAll(), progress.load()]);
  if (states.status === 'rejected' && store.projects().length > 0) {
    return `Project status could not be refreshed. ${failureText(states.reason, '')}`.trim();
  }
  if (list.status === 'fulfilled') return '';
  const reason = failureText(list.reason, 'Could not load projects.');
  // With nothing to show the failure is thrown; with saved projects it is returned as a notice.
  if (store.projects().length === 0) throw new Error(reason);
  return `Showing saved projects; the list could not be refreshed. ${reason}`;
}
