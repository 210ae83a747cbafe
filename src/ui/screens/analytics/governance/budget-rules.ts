/*
 * Lists the budgets of the configuration being edited and offers the form for one more. Both the
 * list and the form live in the shared Governance, so this component keeps no state of its own and
 * follows each change made there.
 */
import { Component, computed, inject } from '@angular/core';

import { COST_SCOPE_TYPES } from '#shared/governance/cost-quality';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { percent } from './amounts';
import { Governance } from './governance';
import { NumberFieldComponent } from './number-field';

/** What may be spent, and the form that adds a budget or changes one. */
@Component({
  selector: 'qx-budget-rules',
  imports: [IconButtonComponent, NumberFieldComponent, SelectComponent],
  templateUrl: './budget-rules.html',
  styleUrls: ['./settings-section.css', './rules.css'],
})
export class BudgetRulesComponent {
  protected readonly governance = inject(Governance);

  protected readonly scopeTypes = COST_SCOPE_TYPES.map((value) => ({ value, label: value }));
  protected readonly percent = percent;
  protected readonly rules = computed(() => this.governance.configuration()?.budgets ?? []);
  /**
   * Asks for the same two texts that upsertBudget trims and requires; with a blank one, that
   * method would return without adding anything.
   */
  protected readonly canAdd = computed(() => {
    const { scopeId, scopeName } = this.governance.budgetForm();
    return [scopeId, scopeName].every((text) => text.trim());
  });
}
