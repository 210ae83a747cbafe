/*
 * Draws one role of a team as a list item. The card does not alter the role: typing or choosing an
 * agent emits just the fields concerned, and the parent merges them and passes the role in again.
 * Whether the agent still exists is worked out once, in `isGone`, which decides both the error
 * below the select and the extra entry in its options.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import type { ConfiguredAgent } from '../../agents/workflow-agents';
import { KeptTextDirective } from '../kept-text';
import type { Role } from './team-roles';

/** One specialist: who it is, what it does and which agent it works with. */
@Component({
  selector: 'li[qxRole]',
  imports: [FieldErrorComponent, IconButtonComponent, KeptTextDirective, SelectComponent],
  template: `
    <span class="number">{{ position() + 1 }}</span>
    <label class="name qx-field">
      <span class="qx-label">Specialty</span>
      <input
        #name
        class="qx-input"
        [qxKeptText]="role().name"
        (input)="changed.emit({ name: name.value })"
      />
    </label>
    <div class="agent qx-field">
      <span class="qx-label">Configured agent</span>
      <qx-select
        placeholder="Choose an agent"
        [ariaLabel]="'Configured agent of ' + role().name"
        [searchable]="agents().length > 8"
        [options]="agentOptions()"
        [value]="providerId()"
        [invalid]="!providerId() || isGone()"
        (valueChange)="$event && changed.emit({ providerId: $event, model: undefined })"
      />
      @if (isGone()) {
        <qx-field-error message="This agent is no longer ready. Choose another one." />
      } @else if (role().model) {
        <p class="qx-hint">Always with the model {{ role().model }}</p>
      }
    </div>
    <label class="duty qx-field">
      <span class="qx-label">Responsibility</span>
      <textarea
        #duty
        class="qx-input"
        rows="2"
        [qxKeptText]="role().instructions"
        (input)="changed.emit({ instructions: duty.value })"
      ></textarea>
    </label>
    <button
      qxIconButton="trash"
      class="remove"
      small
      [label]="'Remove ' + role().name"
      [disabled]="!removable()"
      (click)="removed.emit()"
    ></button>
  `,
  styleUrl: './role-card.css',
})
export class RoleCardComponent {
  /**
   * The alias lets the attribute that selects the component carry the role as well.
   */
  readonly role = input.required<Role>({ alias: 'qxRole' });
  /**
   * Counts from zero; the card shows it plus one.
   */
  readonly position = input.required<number>();
  readonly agents = input.required<readonly ConfiguredAgent[]>();
  /** The agent that the role works with, whether it names one or not. */
  readonly providerId = input<string>();
  /**
   * A card does not know the size of its team, so the parent says whether this role may go.
   */
  readonly removable = input(true);
  /**
   * Holds only what changed. Choosing an agent also sends `model: undefined`: spread over the
   * role, it clears a model that was set for the agent before.
   */
  readonly changed = output<Partial<Role>>();
  readonly removed = output();

  /**
   * A role without any agent is not gone, only unchosen. Both mark the select as invalid, but the
   * message is for the gone one. With an empty list of agents, every id counts as gone.
   */
  protected readonly isGone = computed(() => {
    const id = this.providerId();
    return id !== undefined && this.agents().every((agent) => agent.id !== id);
  });
  protected readonly agentOptions = computed((): SelectOption<string>[] => {
    const options = this.agents().map(({ id, label }) => ({ value: id, label }));
    // Gives the missing id an entry, so the select's value still has a matching option, though a
    // disabled one that can't be chosen again. The empty fallback never reaches the list, because
    // `isGone` is false without an id.
    const gone = { value: this.providerId() ?? '', label: 'An agent that is gone', disabled: true };
    return this.isGone() ? [gone, ...options] : options;
  });
}
