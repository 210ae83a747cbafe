import { Component, computed, inject } from '@angular/core';

import { SelectComponent } from '../../../kit/select/select';
import { TRIAL_FIELDS, type TrialField } from './dry-run';
import { Governance } from './governance';
import { amountText } from './policy-draft';
import { ACTION_OPTIONS, OUTCOMES } from './policy-options';

/** Asks the saved policy about an action that nobody carries out. */
@Component({
  selector: 'qx-policy-trial',
  imports: [SelectComponent],
  templateUrl: './policy-trial.html',
  styleUrls: ['../settings-tab.css', './policy-trial.css'],
})
export class PolicyTrialComponent {
  protected readonly governance = inject(Governance);

  protected readonly actions = ACTION_OPTIONS;
  protected readonly fields = computed(() => TRIAL_FIELDS[this.governance.action()]);
  protected readonly outcomes = OUTCOMES;

  protected onText({ name, kind }: TrialField, field: HTMLInputElement): void {
    if (kind === 'amount') field.value = amountText(field.value);
    this.governance.changeTrial({ [name]: field.value });
  }

  protected onCheck({ name }: TrialField, checked: boolean): void {
    this.governance.changeTrial({ [name]: String(checked) });
  }
}
