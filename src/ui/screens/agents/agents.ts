import {
  Component,
  DestroyRef,
  Injector,
  afterNextRender,
  effect,
  inject,
  input,
  untracked,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';

import { counted } from '#shared/text/counted';

import { CollectionCardsComponent } from '../../kit/collection/collection-cards';
import { CollectionStateComponent } from '../../kit/collection/collection-state';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { CardDirective } from '../../kit/collection/templates';
import { IconComponent } from '../../kit/icon/icon';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { safeReturnUrl } from '../../services/return-link';
import { AgentActions } from './agent-actions';
import { AgentDialogs } from './agent-dialogs';
import { AgentCardComponent } from './agent-card';
import { type Agent } from './agent-texts';
import { AgentTotalsComponent } from './agent-totals';
import { AgentView } from './agent-view';
import { AgentDraft } from './editor/agent-draft';
import { AgentEditor } from './editor/agent-editor';
import { DraftModels } from './editor/draft-models';
import { DraftTest } from './editor/draft-test';
import { StoredClassification } from './models/stored-classification';

/** The AI agents: what they did, whether they answer, and how they are set up. */
@Component({
  selector: 'qx-agents',
  imports: [
    AgentCardComponent,
    AgentTotalsComponent,
    CardDirective,
    CollectionCardsComponent,
    CollectionStateComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    RefreshButtonComponent,
    SkeletonComponent,
  ],
  providers: [
    AgentActions,
    AgentDialogs,
    AgentDraft,
    AgentEditor,
    AgentView,
    DraftModels,
    DraftTest,
    StoredClassification,
  ],
  templateUrl: './agents.html',
  styleUrl: './agents.css',
})
export default class AgentsComponent {
  protected readonly view = inject(AgentView);
  protected readonly actions = inject(AgentActions);
  protected readonly dialogs = inject(AgentDialogs);
  protected readonly editor = inject(AgentEditor);
  private readonly injector = inject(Injector);
  private readonly page = inject(DestroyRef);
  private readonly router = inject(Router);
  private readonly list = viewChild<CollectionCardsComponent<Agent>>(CollectionCardsComponent);
  private readonly invitation =
    viewChild<CollectionStateComponent<Agent>>(CollectionStateComponent);

  /** From the address: the agent to open in the editor, once. */
  readonly edit = input<string>();
  /** A new agent is wanted, for what the user goes on with at that address. "local" is one of this machine. */
  readonly new = input<string>();
  readonly returnTo = input<string>();
  /** What was looked for among the settings. */
  readonly setting = input<string>();
  private requestedEditHandled = false;

  protected readonly counted = counted;
  protected readonly addKeys = formatShortcutLabel('mod+N');

  constructor() {
    useScreenKeys({ 'mod+n': () => this.editor.openCreate() });
    void this.view.refresh().then(() => this.openRequestedEdit());
    effect(() => {
      if (this.setting() === 'agenticPolicy') untracked(() => this.showDefaultPolicy());
    });
    // What was added or changed is where the user goes on.
    effect(() => {
      const id = this.editor.savedId();
      if (!id) return;
      afterNextRender(() => this.list()?.show(id), { injector: this.injector });
      void this.actions.check(id).then((answers) => answers && this.goBack());
    });
    // The last agent leaves with the focus: the user goes on where a new one is added.
    let hadList = false;
    effect(() => {
      const invitation = this.invitation();
      if (hadList && document.activeElement === document.body) invitation?.focus();
      hadList = this.list() !== undefined;
    });
  }

  /** To where the agent was missing. One that gets no answer has to be mended here first. */
  private goBack(): void {
    const address = safeReturnUrl(this.router, this.returnTo());
    if (address && !this.page.destroyed) void this.router.navigateByUrl(address);
  }

  private showDefaultPolicy(): void {
    // So that it can be looked for again.
    void this.router.navigate([], {
      queryParams: { setting: null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
    void this.dialogs.openDefaultPolicy();
  }

  private openRequestedEdit(): void {
    const id = this.edit();
    if (this.requestedEditHandled) return;
    this.requestedEditHandled = true;
    const isLocal = this.new() === 'local';
    if (isLocal || (this.new() && this.view.records().length === 0)) this.editor.openCreate();
    if (isLocal) this.editor.selectAgentType('local');
    if (!id) return;
    const agent = this.view.records().find((each) => each.id === id);
    if (agent) this.editor.edit(agent);
  }
}
