/*
 * Draws the agents as cards and turns keys and menu choices into commands. Both ways meet in
 * `run`, which takes an action id and an agent and passes them to the editor, the actions or the
 * classification. One context menu serves all cards: `menuAgent` says whom it is for, and its
 * owner and entries are computed from that. Cards are found again by their element id, 'agent-'
 * plus the agent's id, so the template and the lookups must agree on that form.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { CardsDirective } from '../../kit/list/cards';
import { ContextMenuComponent, type MenuPoint } from '../../kit/menu/context-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { AgentActions } from './agent-actions';
import { AgentCardComponent } from './agent-card';
import { type Agent, agentLabel, counted } from './agent-texts';
import { AgentView } from './agent-view';
import { AgentEditor } from './editor/agent-editor';
import { StoredClassification } from './models/stored-classification';

/** The agents. Arrow keys walk through them, Enter edits, Delete removes, Space selects. */
@Component({
  selector: 'qx-agent-list',
  imports: [AgentCardComponent, CardsDirective, ContextMenuComponent],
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
    <ul qxCards aria-label="Agents" (menu)="openMenu($event.card, $event.at)">
      @for (agent of view.agents(); track agent.id) {
        <li>
          <qx-agent-card
            class="qx-card"
            role="group"
            tabindex="0"
            [id]="'agent-' + agent.id"
            [attr.aria-label]="agentLabel(agent)"
            [agent]="agent"
            (keydown)="onKey($event, agent)"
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
  /**
   * Stands in as the menu's owner while no card is found.
   */
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly cards = viewChild.required(CardsDirective);
  private readonly menu = viewChild.required<ContextMenuComponent>('menu');

  protected readonly agentLabel = agentLabel;
  protected readonly counted = counted;
  /**
   * Set when a menu opens and not reset afterwards, so it names the last agent a menu was opened
   * for.
   */
  protected readonly menuAgent = signal<Agent | undefined>(undefined);
  /**
   * Falls back to the list itself before a first menu, or when the card has gone with its agent.
   */
  protected readonly owner = computed(() => this.cardOf(this.menuAgent()?.id) ?? this.host);
  /**
   * Entries carry no callbacks; their ids must match the ones that `run` knows, or a choice does
   * nothing.
   */
  protected readonly menuItems = computed((): readonly ActionMenuItem[] => {
    const agent = this.menuAgent();
    // One flag blocks testing, activating and removing for all agents, not just the busy one.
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

  /** Leads to an agent once it is drawn. */
  show(id: string): void {
    // A new agent has no card until the next render. The injector is passed because this runs
    // outside an injection context.
    afterNextRender(() => this.cardOf(id)?.focus(), { injector: this.injector });
  }

  protected onKey(event: KeyboardEvent, agent: Agent): void {
    const card = event.currentTarget;
    // Keys pressed on a button or field inside the card bubble up to here; Enter there must not
    // also open the editor.
    if (event.target !== card || !(card instanceof HTMLElement)) return;
    if (event.key === 'Enter') void this.run('edit', agent);
    else if (event.key === 'Delete') void this.run('remove', agent);
    else if (event.key === ' ') this.view.toggleSelection(agent.id);
    else return;
    // Reached only for the three keys handled above. It stops Space from scrolling the page, while
    // other keys keep their normal effect.
    event.preventDefault();
  }

  protected openMenu(card: HTMLElement, at: MenuPoint): void {
    // Goes back from element to agent: a card with the id 'agent-7' yields the agent whose id is
    // 7, or undefined if it is no longer listed.
    this.menuAgent.set(this.view.agents().find(({ id }) => card.id === `agent-${id}`));
    // Waits for a render, so the menu opens with the entries and the owner of the agent just set.
    afterNextRender(() => this.menu().openAt(at), { injector: this.injector });
  }

  protected run(action: string, agent: Agent | undefined): void {
    // The menu may have no agent, in which case the choice is dropped.
    if (!agent) return;
    if (action === 'edit') this.editor.edit(agent);
    // Not awaited, here and below: the list has nothing to do after a command, and what it changes
    // arrives through the view.
    if (action === 'test') void this.actions.test(agent.id);
    if (action === 'activate') void this.actions.activate(agent);
    if (action === 'measure') void this.classification.reclassify(agent);
    if (action === 'errors') void this.actions.openErrorHistory(agent);
    if (action === 'remove') void this.actions.confirmDelete(agent);
  }

  /**
   * With no id the search is for 'agent-undefined', which normally matches no card, so callers get
   * undefined and use their fallback.
   */
  private cardOf(id: string | undefined): HTMLElement | undefined {
    return this.cards()
      .cards()
      .find((card) => card.id === `agent-${id}`);
  }
}
