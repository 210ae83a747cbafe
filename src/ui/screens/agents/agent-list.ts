import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { nextInTurn } from '../../kit/menu/arrow-keys';
import { ContextMenuComponent } from '../../kit/menu/context-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { AgentActions } from './agent-actions';
import { AgentCardComponent } from './agent-card';
import { type Agent, agentLabel, counted } from './agent-texts';
import { AgentView } from './agent-view';
import { AgentEditor } from './editor/agent-editor';
import { StoredClassification } from './models/stored-classification';

const STEPS: Readonly<Record<string, 1 | -1>> = {
  ArrowDown: 1,
  ArrowRight: 1,
  ArrowUp: -1,
  ArrowLeft: -1,
};

/** The agents. Arrow keys walk through them, Enter edits, Delete removes, Space selects. */
@Component({
  selector: 'qx-agent-list',
  imports: [AgentCardComponent, ContextMenuComponent],
  template: `
    <label class="qx-choice">
      <input
        type="checkbox"
        [checked]="view.allSelected()"
        [indeterminate]="!view.allSelected() && view.selectedIds().size > 0"
        (change)="view.toggleAll()"
      />
      Select all
      <span class="count">{{ counted(view.agents().length, 'agent') }}</span>
    </label>
    <ul aria-label="Agents">
      @for (agent of view.agents(); track agent.id) {
        <li>
          <qx-agent-card
            class="qx-card"
            role="group"
            tabindex="0"
            [id]="'agent-' + agent.id"
            [attr.aria-label]="agentLabel(agent)"
            [agent]="agent"
            (focusin)="last = { id: 'agent-' + agent.id, index: $index }"
            (keydown)="onKey($event, agent)"
            (contextmenu)="openMenu($event, agent)"
          />
        </li>
      }
    </ul>
    <qx-context-menu
      #menu
      label="Actions for this agent"
      [owner]="owner()"
      [items]="menuItems()"
      (select)="run($event, menuAgent())"
    />
  `,
  styleUrl: './agent-list.css',
})
export class AgentListComponent {
  protected readonly view = inject(AgentView);
  private readonly actions = inject(AgentActions);
  private readonly editor = inject(AgentEditor);
  private readonly classification = inject(StoredClassification);
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly menu = viewChild.required<ContextMenuComponent>('menu');

  protected readonly agentLabel = agentLabel;
  protected readonly counted = counted;
  protected readonly menuAgent = signal<Agent | undefined>(undefined);
  protected readonly owner = computed(() => this.cardOf(this.menuAgent()?.id) ?? this.host);
  protected readonly menuItems = computed((): readonly ActionMenuItem[] => {
    const agent = this.menuAgent();
    const disabled = this.actions.isBusy();
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter' },
      { id: 'test', label: 'Test', icon: 'plug', disabled },
      {
        id: 'activate',
        label: 'Make active',
        icon: 'power',
        disabled: disabled || agent?.active === true,
      },
      { id: 'measure', label: 'Measure again', icon: 'activity', disabled: !agent?.models.length },
      { id: 'errors', label: 'Error history', icon: 'alert' },
      { id: 'remove', label: 'Remove', icon: 'trash', keys: 'Delete', danger: true, disabled },
    ];
  });

  /** The card that the user was at last. */
  protected last: { readonly id: string; readonly index: number } | undefined;

  constructor() {
    effect(() => {
      this.view.agents();
      afterNextRender(() => this.keepFocus(), { injector: this.injector });
    });
  }

  /** Leads to an agent once it is drawn. */
  show(id: string): void {
    afterNextRender(() => this.cardOf(id)?.focus(), { injector: this.injector });
  }

  protected onKey(event: KeyboardEvent, agent: Agent): void {
    const card = event.currentTarget;
    if (event.target !== card || !(card instanceof HTMLElement)) return;
    const step = STEPS[event.key];
    if (step) nextInTurn(this.cards(), card, step)?.focus();
    else if (event.key === 'Enter') void this.run('edit', agent);
    else if (event.key === 'Delete') void this.run('remove', agent);
    else if (event.key === ' ') this.view.toggleSelection(agent.id);
    else return;
    event.preventDefault();
  }

  protected openMenu(event: MouseEvent, agent: Agent): void {
    event.preventDefault();
    this.menuAgent.set(agent);
    const box = this.cardOf(agent.id)?.getBoundingClientRect();
    // The menu key has no point of its own.
    const at =
      event.button === 2 || !box ? event : { clientX: box.left + 16, clientY: box.top + 16 };
    afterNextRender(() => this.menu().openAt({ x: at.clientX, y: at.clientY }), {
      injector: this.injector,
    });
  }

  protected run(action: string, agent: Agent | undefined): void {
    if (!agent) return;
    if (action === 'edit') this.editor.edit(agent);
    if (action === 'test') void this.actions.test(agent.id);
    if (action === 'activate') void this.actions.activate(agent);
    if (action === 'measure') void this.classification.reclassify(agent);
    if (action === 'errors') void this.actions.openErrorHistory(agent);
    if (action === 'remove') void this.actions.confirmDelete(agent);
  }

  /** The card after a removed one takes its focus over. */
  private keepFocus(): void {
    const cards = this.cards();
    const isGone = this.last && cards.every(({ id }) => id !== this.last?.id);
    if (!isGone || document.activeElement !== document.body) return;
    cards[Math.min(this.last?.index ?? 0, cards.length - 1)]?.focus();
  }

  private cards(): HTMLElement[] {
    return [...this.host.querySelectorAll<HTMLElement>('qx-agent-card')];
  }

  private cardOf(id: string | undefined): HTMLElement | undefined {
    return this.cards().find((card) => card.id === `agent-${id}`);
  }
}
