/*
 * Shows the build of one project beside the chat and runs the next step it needs. A ProjectBuild
 * of its own follows the project from ngOnInit on, and nearly everything shown is computed from
 * its signals. Actions go to the shared project actions, after which the build is refreshed. A
 * build and the chat agent, called Vibe, must not work in the folder together, so the panel
 * reports an active build to its parent and asks it to stop Vibe before starting one.
 */
import {
  Component,
  type OnInit,
  type OutputEmitterRef,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';

import { IPC } from '#shared/channels';
import { isBuildActive } from '#shared/projects/project-state';

import { AgentActivityComponent } from '../../../../kit/activity/feed/agent-activity';
import { AgentRequestCardComponent } from '../../../../kit/activity/requests/agent-request-card';
import { effectiveProviderFor, providersReadyFor } from '../../../../kit/agent/agent-providers';
import { ApprovalModeSelectComponent } from '../../../../kit/agent/approval-mode-select';
import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { LoaderComponent } from '../../../../kit/small/loader';
import { IpcClient } from '../../../../services/ipc-client';
import { ProviderStore } from '../../../../services/provider-store';
import { readStored, writeStored } from '../../../../services/stored-value';
import { ToastService } from '../../../../services/toast';
import { ProjectActionsService } from '../../../projects/actions/project-actions';
import { BuildDecisionComponent } from './build-decision';
import { buildTimeline, needsAttention, phaseOf, withoutAnswered } from './build-phases';
import { MissingRuntimesComponent } from './missing-runtimes';
import { ProjectBuild } from './project-build';
import { SpecListComponent } from './spec-list';

/** How long an agent may take to stop before a build, in milliseconds. */
const STOP_TIME = 10_000;

/**
 * The project id is part of the key, so folding the panel in one project leaves the others as they
 * were.
 */
const collapsedKey = (projectId: string) => `orvane:project-build:collapsed:${projectId}`;

/** The build of the project that the workspace belongs to, and the one thing to do about it next. */
@Component({
  selector: 'qx-project-build-panel',
  imports: [
    ActionMenuComponent,
    AgentActivityComponent,
    AgentRequestCardComponent,
    ApprovalModeSelectComponent,
    BuildDecisionComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    MissingRuntimesComponent,
    SpecListComponent,
  ],
  providers: [ProjectBuild],
  templateUrl: './project-build-strip.html',
  styleUrl: './project-build-strip.css',
  host: {
    '[class.expanded]': 'expanded()',
    '[class.asking]': 'build.agentRequests().length > 0 || build.needsDirection()',
  },
})
export class ProjectBuildStripComponent implements OnInit {
  private readonly ipc = inject(IpcClient);
  private readonly agents = inject(ProviderStore);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);
  private readonly actions = inject(ProjectActionsService);
  /**
   * Comes from the component's own providers, so each panel follows its own project and the
   * service ends with the panel.
   */
  protected readonly build = inject(ProjectBuild);

  readonly projectId = input.required<string>();
  readonly taskId = input.required<string>();
  /** Fills the column in which it stands. */
  readonly expanded = input(false);
  /**
   * The parent must lower this after stopVibe, because endVibe() waits on it to learn that the
   * agent has stopped.
   */
  readonly vibeBusy = input(false);

  /** The build fills the column, and the chat rests. */
  readonly buildingChange = output<boolean>();
  /** A build works on the files, shown large or not: no prompt may be sent meanwhile. */
  readonly buildActiveChange = output<boolean>();
  readonly stopVibe = output();
  readonly openFile = output<string>();

  protected readonly busy = signal(false);
  protected readonly specsOpen = signal(false);
  protected readonly collapsed = signal(false);

  protected readonly state = this.build.state;
  protected readonly isBusyStatus = computed(() =>
    ['building', 'verifying'].includes(this.state()?.status ?? ''),
  );
  /**
   * Folding is a wish that gives way: an agent's request, or a status that needs the user, opens
   * the body again. The stored choice is left alone and applies once that has passed.
   */
  protected readonly bodyVisible = computed(
    () =>
      this.expanded() ||
      !this.collapsed() ||
      this.build.agentRequests().length > 0 ||
      ['needs_attention', 'paused', 'waiting'].includes(this.state()?.status ?? ''),
  );
  /**
   * A single failed spec opens the list by itself, so a failure is not hidden behind a closed
   * list.
   */
  protected readonly specsVisible = computed(
    () => this.expanded() || this.specsOpen() || (this.state()?.failed ?? 0) > 0,
  );
  protected readonly progressPct = computed(() => {
    const { built = 0, total = 0 } = this.state() ?? {};
    // The guard avoids dividing 0 by 0, which would show as NaN; 3 of 8 specs give 37.5, rounded
    // to 38.
    return total > 0 ? Math.round((built / total) * 100) : 0;
  });
  /** The final checks, where they say something that the label does not. */
  protected readonly checks = computed(() => {
    const { verification, status = '', reason } = this.state() ?? {};
    // The checks are listed when the project has completed or is unverified, or when the reason
    // itself speaks of them; otherwise the list is empty.
    const isTold =
      ['completed', 'unverified'].includes(status) ||
      reason === 'final_checks' ||
      reason === 'known_failures';
    return isTold ? (verification?.checks ?? []) : [];
  });

  /**
   * Live news is kept per spec; this picks that of the spec in focus. It is undefined with no such
   * spec or before its first message, which phase and events allow for.
   */
  private readonly live = computed(() => this.build.live().get(this.build.focusSpec()?.id ?? ''));
  protected readonly phase = computed(() => {
    const message = this.live()?.message;
    return message ? phaseOf(message).label : '';
  });
  /**
   * Timeline and attention both start from this, so an answered question disappears from the two
   * together.
   */
  private readonly events = computed(() => withoutAnswered(this.live()?.events ?? []));
  /** The agent's own steps stand below it, with all that came of them. */
  protected readonly timeline = computed(() => buildTimeline(this.events(), 5));
  /**
   * Shows at most the two latest troubles, oldest first.
   */
  protected readonly attention = computed(() => this.events().filter(needsAttention).slice(-2));

  protected readonly agentId = computed(() => {
    const providers = this.agents.providers();
    const ready = providersReadyFor(providers, 'project_build', providers);
    // The agent chosen for the project wins, even if it is not among the ready ones. Failing that,
    // it is the one picked from the providers ready for building, or null if there is none.
    return this.build.project()?.agentProviderId ?? effectiveProviderFor(ready, [])?.id ?? null;
  });
  protected readonly menuItems = computed((): ActionMenuItem[] => {
    // Locks what would change the project or its specs under a running build. Revealing the folder
    // and exporting the capsule stay open.
    const disabled = isBuildActive(this.state());
    return [
      { id: 'specs-ai', label: 'Update specs with AI', icon: 'sparkles', disabled },
      { id: 'new-spec', label: 'New spec', icon: 'plus', disabled },
      {
        id: 'rebuild',
        label: 'Rebuild from scratch',
        icon: 'retry',
        disabled: disabled || this.build.specs().length === 0,
      },
      { id: 'edit', label: 'Edit project details', icon: 'pencil', disabled },
      { id: 'reveal', label: this.actions.revealLabel, icon: 'folder-open' },
      { id: 'capsule', label: 'Export build capsule', icon: 'download' },
    ];
  });

  constructor() {
    // The two reports differ in reach: the first is true for the status 'building' alone, the
    // second for whatever isBuildActive counts as active. Both are set up here because effect()
    // needs the injection context of the constructor.
    reportChanges(() => this.state()?.status === 'building', this.buildingChange);
    reportChanges(() => isBuildActive(this.state()), this.buildActiveChange);
  }

  /**
   * Required inputs have no value yet in the constructor, and reading them there would throw, so
   * all that needs the project id waits until here.
   */
  ngOnInit(): void {
    // Anything but a stored true, such as nothing stored yet, leaves the panel open.
    this.collapsed.set(readStored(collapsedKey(this.projectId())) === true);
    // A failed load is swallowed, as the panel can do without the providers; agentId then rests on
    // the project's own choice or is null.
    if (!this.agents.loaded()) this.agents.load().catch(() => undefined);
    this.build.follow(this.projectId(), this.taskId());
  }

  protected toggle(): void {
    this.collapsed.update((collapsed) => !collapsed);
    writeStored(collapsedKey(this.projectId()), this.collapsed());
  }

  /** Does what the project needs next. */
  protected async runAction(): Promise<void> {
    if (this.busy()) return;
    // Pausing needs no free folder, so Vibe is left alone for it. The question appears only if
    // Vibe is really working, and a refusal or a stop that takes too long ends the action here.
    if (this.state()?.action !== 'pause' && this.vibeBusy() && !(await this.endVibe())) return;
    await this.toasts.once(this.busy, 'Build not started', async () => {
      const outcome = await this.actions.build(this.projectId());
      // The action may find that the user wants to see a spec first; nothing has been started
      // then, and its file is opened.
      if (outcome.kind === 'openSpec' && outcome.fileName) this.openFile.emit(outcome.fileName);
      // Also runs after a cancelled action, but not after one that throws.
      await this.build.refresh();
    });
  }

  protected async runMenuItem(id: string): Promise<void> {
    const project = this.build.project();
    if (!project) return;
    // The keys must match the ids in menuItems. An id without an entry does nothing except refresh
    // the build.
    const items: Readonly<Record<string, () => Promise<unknown>>> = {
      'specs-ai': () => this.actions.updateSpecsWithAi(project),
      'new-spec': () => this.createSpec(),
      rebuild: () => this.actions.rebuild(project.id),
      edit: () => this.actions.editDetails(project),
      reveal: () => this.actions.reveal(project),
      capsule: () => this.actions.openBuildCapsule(project),
    };
    await items[id]?.();
    await this.build.refresh();
  }

  private async createSpec(): Promise<void> {
    await this.toasts.orTell('Spec not created', async () => {
      // The name sent is a mere suggestion as far as this panel goes: it opens the file name that
      // comes back, not one built from it.
      const { fileName } = await this.ipc.invoke(IPC.project.specCreate, {
        projectId: this.projectId(),
        name: 'New spec',
        kind: 'spec',
      });
      this.openFile.emit(fileName);
    });
  }

  /** A build needs the folder to itself. Answers whether the agent of the chat has stopped. */
  private async endVibe(): Promise<boolean> {
    const isSure = await this.confirmService.confirm({
      title: 'Stop the Vibe request and build?',
      message:
        'Vibe is still working in this project. A build needs the folder to itself, so the Vibe request is stopped first. Changes it already made are kept.',
      confirmText: 'Stop Vibe and build',
    });
    if (!isSure) return false;
    // This is a request; the parent does the stopping. The answer comes back as vibeBusy turning
    // false.
    this.stopVibe.emit();
    const until = Date.now() + STOP_TIME;
    // Looks about every 100 ms for up to 10 seconds, so roughly 100 times. The wait is needed for
    // more than pace: an input changes when the parent is rendered again, and a loop that did not
    // yield would block that.
    while (this.vibeBusy() && Date.now() < until) {
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    // Decides by the signal and not by the clock, so a stop that lands in the last moment still
    // lets the build start.
    if (!this.vibeBusy()) return true;
    this.toasts.error('Build not started', 'Vibe is still stopping. Try again in a moment.');
    return false;
  }
}

/** Tells of each change. Before the first one the value counts as false. */
function reportChanges(value: () => boolean, target: OutputEmitterRef<boolean>): void {
  // Starting from false means that a panel opened on an idle project reports nothing, while one
  // opened during a build reports true at once.
  let reported = false;
  effect(() => {
    const latest = value();
    // The effect also runs when the state changes in ways that leave the value alone, such as one
    // more spec built; those runs end here.
    if (latest === reported) return;
    reported = latest;
    // Listeners run inside emit(). Without untracked(), signals they read would become
    // dependencies of this effect and run it again.
    untracked(() => target.emit(latest));
  });
}
