/*
 * Lists the prices of the configuration being edited and offers the form that adds one, both held
 * in the shared Governance. The form counts as complete once its three texts are more than blanks,
 * as upsertPricing requires; a price of 0 does not hold it back.
 */
import { Component, computed, inject } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { Governance } from './governance';
import { NumberFieldComponent } from './number-field';

/** What models cost, and the form that adds a price or changes one. */
@Component({
  selector: 'qx-price-rules',
  imports: [IconButtonComponent, NumberFieldComponent],
  templateUrl: './price-rules.html',
  styleUrls: ['./settings-section.css', './rules.css'],
})
export class PriceRulesComponent {
  protected readonly governance = inject(Governance);

  protected readonly rules = computed(() => this.governance.configuration()?.pricingRules ?? []);
  protected readonly canAdd = computed(() => {
    const { providerId, providerName, modelPattern } = this.governance.pricingForm();
    return [providerId, providerName, modelPattern].every((text) => text.trim());
  });
}
