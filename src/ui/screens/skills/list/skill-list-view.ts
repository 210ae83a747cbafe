/*
 * Loads the skills for the current location and derives from them what the page shows. A new
 * revision of the store, another project and retry() all lead to refresh(), which ignores an
 * answer when the project has changed meanwhile. Search and source filter the loaded list without
 * a new request. After a load the list is also handed to OpenSkill, so that the open skill can
 * follow it.
 */
import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';

import type { SkillSource, SkillSummary } from '#shared/skills/skill-summary';

import { resolveViewState } from '../../../kit/page/view-state';
import { failureText } from '../../../services/failure-text';
import { LoadedValue } from '../../../services/loaded-value';
import { ProjectStore } from '../../../services/project-store';
import { type SkillLocation, SkillStore, SKILL_SOURCE_LABELS } from '../../../services/skill-store';
import { ToastService } from '../../../services/toast';
import { OpenSkill } from '../open/open-skill';

const SOURCES = Object.entries(SKILL_SOURCE_LABELS) as [SkillSource, string][];

/** The skills that the page lists, and what filters them. The list follows every change. */
@Injectable()
export class SkillListView {
  private readonly store = inject(SkillStore);
  private readonly projectStore = inject(ProjectStore);
  private readonly toasts = inject(ToastService);
  private readonly open = inject(OpenSkill);
  private readonly list = new LoadedValue<readonly SkillSummary[]>([]);
  private readonly loading = signal(true);
  /** Whose skills are listed beside those of all projects; empty for nobody's. */
  private readonly projectId = signal('');

  readonly error = signal('');
  readonly search = signal('');
  readonly source = signal<SkillSource | 'all'>('all');
  readonly includeClaude = signal(false);
  /** What the user has chosen. The list follows once the edits in the editor may go. */
  readonly projectChoice = signal('');

  /**
   * A new object only when projectId changes, as a computed keeps its value otherwise. refresh()
   * relies on that when it compares locations by identity.
   */
  readonly location = computed((): SkillLocation => {
    const projectId = this.projectId();
    return projectId ? { projectId } : {};
  });
  readonly project = computed(() =>
    this.projectStore.projects().find(({ id }) => id === this.projectId()),
  );
  readonly visible = computed(() => {
    const source = this.source();
    const words = this.search().trim().toLowerCase();
    // 1 for a hit in the name, 0 for one elsewhere. Searching 'git', a skill named 'git-flow'
    // comes before 'notes' with 'git' in its description; equal ones keep their order, since the
    // sort is stable.
    const isNamed = ({ name }: SkillSummary) => Number(name.toLowerCase().includes(words));
    return this.list
      .value()
      .filter((skill) => source === 'all' || skill.source === source)
      .filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(words))
      .toSorted((one, other) => isNamed(other) - isNamed(one));
  });
  readonly state = computed(() =>
    resolveViewState({
      loading: this.loading(),
      loadFailed: this.error() !== '',
      // The last skill may be deleted elsewhere while somebody edits it.
      total: this.list.value().length + (this.open.isGone() ? 1 : 0),
      filtered: this.visible().length,
    }),
  );
  readonly projectOptions = computed(() => [
    { value: '', label: 'Global skills only' },
    ...this.projectStore
      .masterProjects()
      .map(({ id, name }) => ({ value: id, label: `Project: ${name}` })),
  ]);
  readonly sourceOptions = [
    { value: 'all' as const, label: 'All sources' },
    ...SOURCES.map(([value, label]) => ({ value, label })),
  ];

  constructor() {
    // Skills can be listed without the projects, so a failure here is dropped.
    this.projectStore.loadAll().catch(() => undefined);
    this.store.settings().then(
      ({ includeClaude }) => this.includeClaude.set(includeClaude),
      () => undefined,
    );
    effect(() => {
      // Read only to make the effect depend on it. untracked keeps out the signals that refresh()
      // reads; otherwise a new projectId would load twice, here and in chooseProject().
      this.store.revision();
      untracked(() => void this.refresh());
    });
  }

  retry(): Promise<void> {
    this.loading.set(true);
    return this.refresh();
  }

  async chooseProject(id: string): Promise<void> {
    // Set at once and put back if the user stays, so that a control bound to it sees a change back
    // to the old project. The open skill is closed only after mayLeave() has agreed.
    this.projectChoice.set(id);
    if (id !== this.projectId() && (await this.open.mayLeave())) {
      this.projectId.set(id);
      this.open.close();
      await this.refresh();
    } else {
      this.projectChoice.set(this.projectId());
    }
  }

  /** Answers whether it worked, as the next one does. */
  setIncludeClaude(include: boolean): Promise<boolean | undefined> {
    return this.toasts.orTell('Setting not changed', async () => {
      await this.store.setIncludeClaude(include);
      // Only after the store has taken it, so a failed change leaves the old setting on show.
      this.includeClaude.set(include);
      return true;
    });
  }

  setEnabled({ id }: SkillSummary, enabled: boolean): Promise<boolean | undefined> {
    // The list is not touched here; it is loaded again when the store's revision moves.
    return this.toasts.orTell('Skill not changed', async () => {
      await this.store.setEnabled(id, enabled);
      return true;
    });
  }

  private async refresh(): Promise<void> {
    const location = this.location();
    try {
      const isShown = await this.list.load(() => this.store.list(location));
      // location() gives another object once the project has changed, so a late answer for the old
      // one neither clears the error nor reaches the open skill.
      if (!isShown || location !== this.location()) return;
      this.error.set('');
      await this.open.follow(this.list.value());
    } catch (error) {
      if (location !== this.location()) return;
      // Those of another project, or of a moment ago, would be mistaken for what is there.
      this.list.change(() => []);
      this.error.set(failureText(error, 'Skills could not be loaded.'));
    } finally {
      this.loading.set(false);
    }
  }
}
