/*
 * Shows the draft in a dialog, with texts chosen by its step and agent type, and moves the focus
 * as the draft changes. The state lives in the shared draft, and saving and leaving are left to
 * the editor service; this component only reads signals and passes keys on. Two effects watch the
 * draft, one for focus that was lost when a step or form changed, one for refused saves. Both wait
 * for the next render, since the controls they look for may not exist before it.
 */
import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
} from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { AgentPolicyEditorComponent } from '../policy/agent-policy-editor';
import { AccessTabComponent } from './access-tab';
import { AgentDraft, EDITOR_TABS } from './agent-draft';
import { AgentEditor } from './agent-editor';
import { problemsOf } from './agent-form';
import { ConnectionTabComponent } from './connection-tab';
import { LimitsTabComponent } from './limits-tab';
import { LocalModelsComponent } from './local-models';
import { PurposeTabComponent } from './purpose-tab';
import { TypeChoiceComponent } from './type-choice';

/**
 * Looked up with the agent type of the draft, so each type needs an entry here.
 */
const HEADINGS = {
  local: {
    title: 'Local AI Agent Setup',
    text: 'Discover, install, and qualify local Ollama models running directly on this device.',
    label: 'Configure Local Agent',
  },
  'local-other': {
    title: 'Local server',
    text: 'Orvane uses the models of a server that runs on this machine already. Start it first.',
    label: 'Configure Local Server',
  },
  remote: {
    title: 'Remote agent',
    text: 'Choose the service, paste its key, and test. The key is kept encrypted on this machine.',
    label: 'Configure Remote Agent',
  },
};

/** What a step begins with. */
const NEXT = '.first-step';
/**
 * Where the focus goes when a step has no element marked as its beginning.
 */
const CHOSEN_TAB = '[role="tab"][aria-selected="true"]';

/** Where the user creates or changes an agent: first its type, then all about it. */
@Component({
  selector: 'qx-agent-editor',
  imports: [
    AccessTabComponent,
    AgentPolicyEditorComponent,
    ConnectionTabComponent,
    IconButtonComponent,
    IconComponent,
    LimitsTabComponent,
    LocalModelsComponent,
    PurposeTabComponent,
    TabDirective,
    TabsDirective,
    TypeChoiceComponent,
  ],
  host: {
    class: 'qx-dialog',
    role: 'dialog',
    '[attr.aria-label]': 'label()',
    '[class.choosing]': 'isChoosing()',
  },
  templateUrl: './agent-editor-dialog.html',
  styleUrl: './agent-editor-dialog.css',
})
export class AgentEditorDialogComponent {
  protected readonly editor = inject(AgentEditor);
  protected readonly draft = inject(AgentDraft);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  protected readonly tabs = EDITOR_TABS;
  protected readonly saveKeys = formatShortcutLabel('mod+Enter');
  protected readonly isChoosing = computed(() => this.draft.creationStage() === 'select-type');
  protected readonly heading = computed(() => HEADINGS[this.draft.agentType()]);
  /**
   * A stored agent is titled by its own label. The local runtime keeps the general heading even
   * when it is stored.
   */
  protected readonly title = computed(() => {
    const isNamed = !this.draft.isNew() && this.draft.agentType() !== 'local';
    return isNamed ? providerLabel(this.draft.form()) : this.heading().title;
  });
  protected readonly label = computed(() =>
    this.isChoosing() ? 'Choose Agent Type' : this.heading().label,
  );
  protected readonly saveLabel = computed(() => {
    if (this.draft.saving()) return 'Saving…';
    return this.draft.isNew() ? 'Save Agent' : 'Update Agent';
  });

  /** The list of local models is long: what they still need stands beside the button, in sight. */
  protected readonly problem = computed(() => {
    // Only local agents get the classification problem here; for others, hasProblem marks the tab.
    // The reason of a failed save goes before it.
    const open = this.draft.agentType() === 'local' && this.draft.fieldErrors().modelClassification;
    return this.draft.error() || open || '';
  });

  constructor() {
    // Wherever the focus is in the dialog, also on its bare ground.
    inject(DialogRef).keydownEvents.subscribe((event) => this.onKey(event));
    // The effects run later, outside the injection context of the constructor, so the injector has
    // to be handed over.
    const afterwards = (lead: () => void) => afterNextRender(lead, { injector: this.injector });
    // The bare reads are what makes the effect run again: without them, a change of step, type,
    // tab or form would not be noticed. It also runs on each edit of the form, which is harmless
    // because catchFocus leaves a focus inside the dialog alone.
    effect(() => {
      this.draft.creationStage();
      this.draft.agentType();
      this.draft.activeTab();
      this.draft.form();
      afterwards(() => this.catchFocus());
    });
    // A count and not a flag, so that a second refusal with the same problems moves the focus
    // again. Zero is the state after a fresh start, when nothing was refused.
    effect(() => {
      if (this.draft.refusals() > 0)
        afterwards(() => this.focusFirst('[aria-invalid="true"]', NEXT));
    });
  }

  protected hasProblem(tab: string): boolean {
    const { providerName, baseUrl, customProtocol, modelClassification } = this.draft.fieldErrors();
    if (tab === 'connection') return Boolean(providerName || baseUrl || customProtocol);
    return tab === 'purpose' && Boolean(modelClassification);
  }

  private onKey(event: KeyboardEvent): void {
    // Keys that a control has dealt with already, or that belong to text being composed with an
    // input method, are not acted on.
    if (event.defaultPrevented || event.isComposing) return;
    if (event.key === 'Escape') void this.editor.leave();
    const isSave = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
    // While the type is still being chosen, there is no form to save.
    if (isSave && !this.isChoosing()) void this.editor.save();
  }

  /** Where a control went with the focus, the next step gets it. */
  private catchFocus(): void {
    const { activeElement } = document;
    const pane = activeElement?.closest('.cdk-overlay-pane');
    // Focus in another overlay, such as a question opened over the editor, must not be pulled
    // back.
    const isAbove = pane && !pane.contains(this.host);
    if (isAbove || this.host.contains(activeElement)) return;
    const isReady = Object.keys(problemsOf(this.draft.form(), this.draft.agentType())).length === 0;
    // Browsers hand the focus to the body when the focused control is removed, so the body here
    // means that a control went away.
    const wasInside = activeElement === document.body;
    // With a form that has no problems left, saving is the likely next step. Otherwise, also when
    // the dialog has just opened, the focus goes to where the step begins.
    if (wasInside && isReady && !this.isChoosing()) this.focusFirst('.save');
    else this.focusFirst(NEXT, CHOSEN_TAB);
  }

  private focusFirst(...places: string[]): void {
    // The places are tried in order and the first that exists is taken, even if it holds no
    // control. The place itself gets the focus if it is a button or input, else the first one
    // inside it.
    const place = places.map((each) => this.host.querySelector(each)).find((found) => found);
    const control = place?.matches('button, input') ? place : place?.querySelector('button, input');
    if (control instanceof HTMLElement) control.focus();
  }
}
