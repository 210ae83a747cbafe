/*
 * Shows the current page of workflows as cards that share one context menu. When a card asks for
 * the menu, the card becomes its owner and the workflow behind it is remembered. The menu items
 * are computed from that workflow, and the menu opens once they are rendered. The records come
 * from the list view, while the row actions supply the items and do the work.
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

import type { WorkflowSummary } from '#shared/records/workflow';

import { CardsDirective } from '../../../kit/list/cards';
import { ContextMenuComponent, type MenuPoint } from '../../../kit/menu/context-menu';
import { prefetchWorkflowEditor } from './prefetch-editor';
import { WorkflowCardComponent } from './workflow-card';
import { WorkflowListView } from './workflow-list-view';
import { WorkflowRowActions } from './workflow-row-actions';

/** One page of workflows as cards. Enter opens one, Delete deletes it. */
@Component({
  selector: 'qx-workflow-grid',
  imports: [CardsDirective, ContextMenuComponent, WorkflowCardComponent],
  template: `
    <ul qxCards aria-label="Workflows" (menu)="openMenu($event.card, $event.at)">
      <!-- A search only fills the cards anew, and the one after a deleted card has its focus. -->
      @for (workflow of view.pages.shown(); track $index) {
        <li>
          <qx-workflow-card
            class="qx-card"
            role="group"
            tabindex="0"
            [attr.aria-label]="workflow.name"
            [workflow]="workflow"
            (pointerenter)="prefetch()"
            (keydown)="onKey($event, workflow)"
          />
        </li>
      }
    </ul>
    <qx-context-menu
      label="Actions for this workflow"
      [owner]="owner()"
      [items]="menuItems()"
      (select)="onMenu($event)"
    />
  `,
  styles: `
    ul {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(23rem, 100%), 1fr));
      gap: var(--qx-space-3);
    }

    li {
      display: grid;
      min-width: 0;
    }
  `,
})
export class WorkflowGridComponent {
  protected readonly view = inject(WorkflowListView);
  private readonly actions = inject(WorkflowRowActions);
  private readonly injector = inject(Injector);
  private readonly cards = viewChild.required(CardsDirective);
  private readonly menu = viewChild.required(ContextMenuComponent);

  protected readonly prefetch = prefetchWorkflowEditor;
  /**
   * Starts as the host element, so the menu has an owner before any card has asked for it.
   */
  protected readonly owner = signal(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  private readonly menuWorkflow = signal<WorkflowSummary | undefined>(undefined);
  /**
   * Empty until a card has asked for the menu.
   */
  protected readonly menuItems = computed(() => {
    const workflow = this.menuWorkflow();
    return workflow ? this.actions.menuItems(workflow) : [];
  });

  focus(): void {
    this.cards().focus();
  }

  protected onKey(event: KeyboardEvent, workflow: WorkflowSummary): void {
    // Keys pressed on a control inside the card bubble up to here. Without this check, Enter on
    // such a control would also open the editor.
    if (event.target !== event.currentTarget) return;
    if (event.key === 'Enter') void this.actions.edit(workflow.id);
    else if (event.key === 'Delete') void this.actions.confirmDelete(workflow);
    else return;
    // Reached only for the two handled keys, so all others keep their normal effect.
    event.preventDefault();
  }

  protected openMenu(card: HTMLElement, at: MenuPoint): void {
    this.owner.set(card);
    // The card is matched to its workflow by position, so the cards must stand in the order of the
    // page. A card that isn't found gives index -1 and so no workflow, which leaves the menu
    // empty.
    this.menuWorkflow.set(this.view.pages.shown()[this.cards().cards().indexOf(card)]);
    // The owner and the items reach the menu only with the next render. An event handler runs
    // outside an injection context, hence the explicit injector.
    afterNextRender(() => this.menu().openAt(at), { injector: this.injector });
  }

  protected onMenu(action: string): void {
    const workflow = this.menuWorkflow();
    if (workflow) void this.actions.run(workflow, action);
  }
}
