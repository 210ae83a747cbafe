import { Component, computed, inject } from '@angular/core';

import { SelectComponent } from '../../../kit/select/select';
import { SettingRowComponent } from '../rows/setting-row';
import { Governance } from './governance';
import { type PolicyDraft, amountText } from './policy-draft';
import {
  DESTRUCTIVE_OPTIONS,
  MODE_OPTIONS,
  MODE_SUMMARIES,
  PROMOTION_OPTIONS,
} from './policy-options';

const LISTS = [
  {
    field: 'allowedProviderIds',
    name: 'governancePolicy.allowedProviderIds',
    empty: 'Every provider',
  },
  { field: 'allowedModels', name: 'governancePolicy.allowedModels', empty: 'Every model' },
  {
    field: 'allowedOutboundHosts',
    name: 'governancePolicy.allowedOutboundHosts',
    empty: 'Every host',
  },
] as const;

const CHOICES = [
  {
    field: 'destructiveActions',
    name: 'governancePolicy.destructiveActions',
    options: DESTRUCTIVE_OPTIONS,
  },
  {
    field: 'productionPromotion',
    name: 'governancePolicy.productionPromotion',
    options: PROMOTION_OPTIONS,
  },
] as const;

/** The rules of the governance policy. */
@Component({
  selector: 'qx-policy-editor',
  imports: [SelectComponent, SettingRowComponent],
  host: { class: 'qx-card rows' },
  templateUrl: './policy-editor.html',
  styleUrl: './policy-editor.css',
})
export class PolicyEditorComponent {
  protected readonly governance = inject(Governance);

  protected readonly draft = this.governance.draft;
  protected readonly summary = computed(() => MODE_SUMMARIES[this.draft().mode]);
  protected readonly modes = MODE_OPTIONS;
  protected readonly lists = LISTS;
  protected readonly choices = CHOICES;

  protected change(field: keyof PolicyDraft, value: string | null): void {
    if (value !== null) this.governance.change({ [field]: value });
  }

  protected onCeiling(field: HTMLInputElement): void {
    field.value = amountText(field.value);
    this.governance.change({ maxEstimatedCostUsd: field.value });
  }
}
