import { Service, computed, inject, signal } from '@angular/core';

import { IPC, type CommandChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type {
  AppCategory,
  AppDefinition,
  AppFormDefinition,
  AppTemplateDefinition,
  TemplateUsage,
} from '#shared/records/app';
import type { TaskOutputFormat } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';
import { LoadedValue } from './loaded-value';

/** The runs of an app, which may never have run. */
export interface AppRuns {
  readonly appId: string;
  readonly runCount: number;
  readonly lastRunAt: string | null;
  readonly lastStatus: TaskStatus | null;
}

type Answer<Channel extends CommandChannel> = Promise<AnswerOf<Channel>>;

/**
 * The apps with their forms, templates and categories, and every command on them. A change resolves
 * once the lists that it concerns show it. Nothing is loaded until a screen asks.
 */
@Service()
export class AppStore {
  private readonly ipc = inject(IpcClient);
  private readonly appList = new LoadedValue<readonly AppDefinition[]>([]);
  private readonly formList = new LoadedValue<readonly AppFormDefinition[]>([]);
  private readonly templateList = new LoadedValue<readonly AppTemplateDefinition[]>([]);
  private readonly usageList = new LoadedValue<readonly TemplateUsage[]>([]);
  private readonly categoryList = new LoadedValue<readonly AppCategory[]>([]);
  private readonly statsRequest = new LatestRequest();
  private readonly stats = signal<ReadonlyMap<string, AppRuns>>(new Map());

  /** Last changed first. */
  readonly apps = this.appList.value;
  readonly forms = this.formList.value;
  readonly templates = this.templateList.value;
  /** The apps and workflows that use each template. */
  readonly templateUsage = this.usageList.value;
  readonly categories = this.categoryList.value;
  /** By the id of the app. Those that never ran are missing. */
  readonly runStats = this.stats.asReadonly();
  /** Until what was asked for is there for the first time, so that later loads do not flicker. */
  readonly loading = computed(() =>
    [this.appList, this.formList, this.templateList, this.usageList, this.categoryList].some(
      (list) => list.loading() && !list.loaded(),
    ),
  );

  async load(): Promise<void> {
    await this.appList.load(() => this.ipc.invoke(IPC.apps.list));
  }

  async loadForms(): Promise<void> {
    await this.formList.load(() => this.ipc.invoke(IPC.apps.formsList));
  }

  async loadTemplates(): Promise<void> {
    await this.templateList.load(() => this.ipc.invoke(IPC.apps.templatesList));
  }

  async loadTemplateUsage(): Promise<void> {
    await this.usageList.load(() => this.ipc.invoke(IPC.apps.templatesUsage));
  }

  async loadCategories(): Promise<void> {
    await this.categoryList.load(() => this.ipc.invoke(IPC.apps.categoriesList));
  }

  /** When one list fails, the others are there all the same. */
  async loadAll(): Promise<void> {
    await Promise.all([
      this.load(),
      this.loadForms(),
      this.loadTemplates(),
      this.loadTemplateUsage(),
      this.loadCategories(),
    ]);
  }

  /** Without an id, the app is a new one. */
  upsert(app: InputOf<'apps:update'>): Answer<'apps:update'> {
    return this.change(this.ipc.invoke(IPC.apps.update, app), () => this.load());
  }

  duplicate(id: string): Answer<'apps:duplicate'> {
    return this.change(this.ipc.invoke(IPC.apps.duplicate, { id }), () => this.load());
  }

  async remove(id: string): Promise<void> {
    await this.appList.load(() => this.ipc.invoke(IPC.apps.delete, { id }));
  }

  /** Deletes what can be deleted, and then tells how many could not. */
  async removeMany(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    const removals = await Promise.allSettled(
      ids.map((id) => this.ipc.invoke(IPC.apps.delete, { id })),
    );
    await this.load().catch(() => undefined);
    const failed = removals.filter(({ status }) => status === 'rejected').length;
    if (failed > 0) throw new Error(`${failed} of ${ids.length} apps could not be deleted.`);
  }

  /** The main process asks where to. */
  exportBundle(id: string): Answer<'apps:exportBundle'> {
    return this.ipc.invoke(IPC.apps.exportBundle, { id });
  }

  /** The main process asks which file. False when the user thought better of it. */
  async importBundle(): Promise<boolean> {
    const apps = await this.ipc.invoke(IPC.apps.importBundle);
    if (apps) this.appList.change(() => apps);
    return apps !== null;
  }

  createCategory(name: string): Answer<'apps:categories:create'> {
    const created = this.ipc.invoke(IPC.apps.categoriesCreate, { name });
    return this.change(created, () => this.loadCategories());
  }

  updateCategory(id: string, name: string): Answer<'apps:categories:update'> {
    const updated = this.ipc.invoke(IPC.apps.categoriesUpdate, { id, name });
    return this.change(updated, () => this.loadCategories());
  }

  /** Its apps stay, without a category. */
  async deleteCategory(id: string): Promise<void> {
    const deleted = this.ipc.invoke(IPC.apps.categoriesDelete, { id });
    await this.change(
      deleted,
      () => this.loadCategories(),
      () => this.load(),
    );
  }

  /** Starts the app's workflow with what was entered into its form. */
  run(input: InputOf<'apps:run'>): Answer<'apps:run'> {
    return this.ipc.invoke(IPC.apps.run, input);
  }

  /** Newest first. */
  runsForApp(id: string): Answer<'apps:runs'> {
    return this.ipc.invoke(IPC.apps.runs, { id, limit: 100 });
  }

  /** Never fails: the apps are worth showing without them. */
  async loadRunStats(): Promise<void> {
    const isLatest = this.statsRequest.begin();
    const stats = await this.ipc.invoke(IPC.apps.runStats).catch(() => []);
    if (isLatest()) this.stats.set(new Map(stats.map((runs) => [runs.appId, runs])));
  }

  statsFor(appId: string): AppRuns {
    const never = { appId, runCount: 0, lastRunAt: null, lastStatus: null };
    return this.runStats().get(appId) ?? never;
  }

  /** The main document that a run has written. */
  output(taskId: string, format: TaskOutputFormat): Answer<'task:output'> {
    return this.ipc.invoke(IPC.task.output, { id: taskId, format });
  }

  /** All that a run has written, the likeliest to be looked at first. */
  outputs(taskId: string, format: TaskOutputFormat): Answer<'task:outputs'> {
    return this.ipc.invoke(IPC.task.outputs, { id: taskId, format });
  }

  exportOutput(
    taskId: string,
    target: InputOf<'task:exportOutput'>['target'],
    previewFormat?: TaskOutputFormat,
    outputPath?: string,
  ): Answer<'task:exportOutput'> {
    const input = { id: taskId, target, previewFormat, outputPath };
    return this.ipc.invoke(IPC.task.exportOutput, input);
  }

  upsertForm(form: InputOf<'apps:forms:update'>): Answer<'apps:forms:update'> {
    return this.change(this.ipc.invoke(IPC.apps.formsUpdate, form), () => this.loadForms());
  }

  duplicateForm(id: string): Answer<'apps:forms:duplicate'> {
    return this.change(this.ipc.invoke(IPC.apps.formsDuplicate, { id }), () => this.loadForms());
  }

  async removeForm(id: string): Promise<void> {
    const removed = this.formList.load(() => this.ipc.invoke(IPC.apps.formsDelete, { id }));
    await this.change(removed, () => this.load());
  }

  upsertTemplate(template: InputOf<'apps:templates:update'>): Answer<'apps:templates:update'> {
    const stored = this.ipc.invoke(IPC.apps.templatesUpdate, template);
    return this.change(stored, () => this.loadTemplates());
  }

  duplicateTemplate(id: string): Answer<'apps:templates:duplicate'> {
    return this.change(
      this.ipc.invoke(IPC.apps.templatesDuplicate, { id }),
      () => this.loadTemplates(),
      () => this.loadTemplateUsage(),
    );
  }

  async removeTemplate(id: string): Promise<void> {
    await this.change(
      this.templateList.load(() => this.ipc.invoke(IPC.apps.templatesDelete, { id })),
      () => this.load(),
      () => this.loadTemplateUsage(),
    );
  }

  /** What the AI wants to know before it writes an app. */
  clarifyApp(input: InputOf<'apps:app:clarify'>, signal?: AbortSignal): Answer<'apps:app:clarify'> {
    return this.ipc.invoke(IPC.apps.appsClarify, input, signal);
  }

  /** A new app with its form, template and workflow. Like all that the AI writes, it is not stored. */
  generateApp(
    input: InputOf<'apps:app:generate'>,
    signal?: AbortSignal,
  ): Answer<'apps:app:generate'> {
    return this.ipc.invoke(IPC.apps.appsGenerate, input, signal);
  }

  refineApp(input: InputOf<'apps:app:refine'>, signal?: AbortSignal): Answer<'apps:app:refine'> {
    return this.ipc.invoke(IPC.apps.appsRefine, input, signal);
  }

  clarifyForm(
    input: InputOf<'apps:forms:clarify'>,
    signal?: AbortSignal,
  ): Answer<'apps:forms:clarify'> {
    return this.ipc.invoke(IPC.apps.formsClarify, input, signal);
  }

  generateForm(
    input: InputOf<'apps:forms:generate'>,
    signal?: AbortSignal,
  ): Answer<'apps:forms:generate'> {
    return this.ipc.invoke(IPC.apps.formsGenerate, input, signal);
  }

  refineForm(
    input: InputOf<'apps:forms:refine'>,
    signal?: AbortSignal,
  ): Answer<'apps:forms:refine'> {
    return this.ipc.invoke(IPC.apps.formsRefine, input, signal);
  }

  clarifyTemplate(
    input: InputOf<'apps:templates:clarify'>,
    signal?: AbortSignal,
  ): Answer<'apps:templates:clarify'> {
    return this.ipc.invoke(IPC.apps.templatesClarify, input, signal);
  }

  generateTemplate(
    input: InputOf<'apps:templates:generate'>,
    signal?: AbortSignal,
  ): Answer<'apps:templates:generate'> {
    return this.ipc.invoke(IPC.apps.templatesGenerate, input, signal);
  }

  refineTemplate(
    input: InputOf<'apps:templates:refine'>,
    signal?: AbortSignal,
  ): Answer<'apps:templates:refine'> {
    return this.ipc.invoke(IPC.apps.templatesRefine, input, signal);
  }

  /** The change is made, whatever becomes of the lists: nobody may take it for one to make again. */
  private async change<Result>(
    change: Promise<Result>,
    ...reloads: readonly (() => Promise<void>)[]
  ): Promise<Result> {
    const result = await change;
    await Promise.allSettled(reloads.map((reload) => reload()));
    return result;
  }
}
