/*
 * Shows the screen that edits one workflow, in tabs. The component itself holds little: its
 * providers give each editor its own set of services, which share the open workflow, and the
 * template reads from them. The address drives it through two inputs, where id decides which
 * workflow opens and tab which part shows. The constructor connects these inputs, the guard for
 * unsaved edits and the keys to the services.
 */
import { Dialog } from '@angular/cdk/dialog';
import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';

import { oneOf } from '#shared/one-of';

import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { LockedNoticeComponent } from '../../../kit/marketplace/locked-notice';
import { PageStateComponent } from '../../../kit/page/page-state';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { useUndoKeys } from '../../../services/editing/undo-keys';
import { ProviderStore } from '../../../services/provider-store';
import { holdEdits } from '../../../services/unsaved-edits';
import { WorkflowStore } from '../../../services/workflow-store';
import { ContractDraft } from './contract/contract-draft';
import { ContractTabComponent } from './contract/contract-tab';
import { DefinitionFiles } from './definition-files';
import { DetailsTabComponent } from './details/details-tab';
import { WorkflowRecords } from './details/workflow-records';
import { EditorHeaderComponent } from './editor-header';
import { EDITOR_TABS, OpenWorkflow } from './open-workflow';
import { Readiness } from './readiness';
import { SecurityTabComponent } from './security/security-tab';
import { WorkflowSecrets } from './security/workflow-secrets';
import { ComponentReview } from './steps/component-review';
import { StepsTabComponent } from './steps/steps-tab';
import { StepsToolsComponent } from './steps/steps-tools';
import { ValidationPanelComponent } from './validation-panel';
import { VariablesDraft } from './variables/variables-draft';
import { VariablesTabComponent } from './variables/variables-tab';
import { WorkflowActions } from './workflow-actions';
import { WorkflowOpening } from './workflow-opening';
import { WorkflowSaving } from './workflow-saving';

/**
 * Asked only when the way leads to another workflow; other screens get the default question.
 */
const OTHER_OPENS = {
  message:
    'This workflow has edits that have not been saved. Opening another workflow will discard them.',
  confirmText: 'Discard and open',
};

/** Creates a workflow, or changes a stored one. */
@Component({
  selector: 'qx-workflow-editor',
  imports: [
    ContractTabComponent,
    DetailsTabComponent,
    EditorHeaderComponent,
    LockedNoticeComponent,
    PageStateComponent,
    SecurityTabComponent,
    StepsTabComponent,
    StepsToolsComponent,
    TabDirective,
    TabsDirective,
    ValidationPanelComponent,
    VariablesTabComponent,
  ],
  providers: [
    ComponentReview,
    ContractDraft,
    DefinitionFiles,
    OpenWorkflow,
    Readiness,
    VariablesDraft,
    WorkflowActions,
    WorkflowOpening,
    WorkflowRecords,
    WorkflowSaving,
    WorkflowSecrets,
  ],
  host: {
    '[class.is-maximized]': 'isMaximized()',
    '(document:keydown.escape)': 'leaveFullscreen($event)',
  },
  templateUrl: './workflow-editor.html',
  styleUrl: './workflow-editor.css',
})
export default class WorkflowEditorComponent {
  /** Of the stored workflow. The address of a new one has none. */
  readonly id = input<string>();
  /** The tab that the address asks for. */
  readonly tab = input<string>();

  private readonly dialogs = inject(Dialog);
  protected readonly open = inject(OpenWorkflow);
  protected readonly opening = inject(WorkflowOpening);
  protected readonly saving = inject(WorkflowSaving);
  private readonly readiness = inject(Readiness);
  private readonly variables = inject(VariablesDraft);
  private readonly contract = inject(ContractDraft);
  private readonly secrets = inject(WorkflowSecrets);

  /**
   * Counts as able to run until something speaks against it: before there is a validation or a
   * model, the comparisons with undefined hold. An open workflow without steps cannot run.
   */
  private readonly canRun = computed(
    () =>
      this.open.validation()?.valid !== false &&
      this.readiness.blockingAgentReadinessIssues().length === 0 &&
      this.open.model()?.steps.length !== 0,
  );
  /**
   * The Steps tab shows "Draft" in place of its number while the workflow cannot run. The ids are
   * those that the address uses, so the tab labelled Security is "secrets" there.
   */
  protected readonly tabs = computed(() => [
    { id: 'details' as const, label: 'Details', count: null },
    {
      id: 'variables' as const,
      label: 'Variables',
      count: this.variables.variableEntries().length,
    },
    { id: 'contract' as const, label: 'Contract', count: this.contract.fieldCount() },
    {
      id: 'steps' as const,
      label: 'Steps',
      count: this.canRun() ? (this.open.model()?.steps.length ?? 0) : 'Draft',
    },
    { id: 'secrets' as const, label: 'Security', count: this.secrets.workflowSecrets().length },
  ]);

  protected readonly isMaximized = signal(false);
  /** From then on they stay, and where the user was among them. */
  protected readonly hasShownSteps = linkedSignal<boolean, boolean>({
    source: () => this.open.tab() === 'steps',
    // Once true it stays true: going from Details to Steps and back gives false, true, true. There
    // is no earlier value on the first run, hence the question mark.
    computation: (areShown, before) => areShown || before?.value === true,
  });

  constructor() {
    // A failed load is dropped here, so it does not end as an unhandled rejection and the editor
    // still opens.
    inject(ProviderStore)
      .load()
      .catch(() => undefined);
    inject(WorkflowStore)
      .load()
      .catch(() => undefined);
    // Undefined means that there is nothing to lose. Otherwise the text names the workflow in
    // questions, with "This workflow" where the name is empty.
    holdEdits({
      unsaved: computed(() =>
        this.open.dirty() ? `“${this.open.model()?.name || 'This workflow'}”` : undefined,
      ),
      keepsAt: (url) => this.isOpenAt(url),
      // Matches /workflows/new and /workflows/W2/edit, with or without a query. For /home it gives
      // undefined.
      questionAt: (url) =>
        /^\/workflows\/(new|[^/]+\/edit)\b/.test(url) ? OTHER_OPENS : undefined,
    });
    // Runs again only when the address asks for another tab. Untracked keeps the reading of the
    // current tab from counting, or a click on a tab would be set back at once. A missing or
    // unknown name leaves the tab as it is.
    effect(() => {
      const wanted = this.tab();
      untracked(() => this.open.setTab(oneOf(wanted, EDITOR_TABS, this.open.tab())));
    });
    // The router keeps this component when only the id changes, so opening has to follow the input
    // and cannot happen once at the start. What the opening reads must not start it again.
    effect(() => {
      const id = this.id();
      untracked(() => void this.opening.followRouteChange(id));
    });
    useUndoKeys({ undo: () => this.open.undo(), redo: () => this.open.redo() });
    // Escape goes back to the list only if no edits would be lost and it is not needed to leave
    // fullscreen.
    escapeLeadsTo(() => (this.open.dirty() || this.isMaximized() ? undefined : '/workflows'));
    useScreenKeys({ 'mod+s': () => this.saveByKey() });
  }

  /**
   * Leaves the key to whatever has handled it already and to an open dialog. Marking it as handled
   * stops one press from doing two things.
   */
  protected leaveFullscreen(event: Event): void {
    if (!this.isMaximized() || event.defaultPrevented || this.dialogs.openDialogs.length > 0)
      return;
    event.preventDefault();
    this.isMaximized.set(false);
  }

  /** Also once a new workflow got its address: the user may have gone on during the save. */
  private isOpenAt(url: string): boolean {
    // Compares the path without its query, so a change of tab is no departure. For W1,
    // "/workflows/W1/edit?tab=steps" is still here. The id is encoded as it is in addresses.
    const id = this.open.selectedId();
    const [path] = url.split('?');
    return path === (id === null ? '/workflows/new' : `/workflows/${encodeURIComponent(id)}/edit`);
  }

  /** A field may keep what is typed in it until it is left. */
  private saveByKey(): void {
    // Makes the focused field hand over its text first; the save would otherwise miss what was
    // typed last.
    document.activeElement?.dispatchEvent(new Event('change', { bubbles: true }));
    void this.saving.save();
  }
}
