import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import {
  COST_SCOPE_TYPES,
  type CostConfigurationDraft,
  type QualityTargets,
} from '#shared/governance/cost-quality';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { percent } from './amounts';
import { Governance } from './governance';
import { NumberFieldComponent } from './number-field';

const MODES = [
  { value: 'off', label: 'Off — track only' },
  { value: 'observe', label: 'Observe — warn only' },
  { value: 'enforce', label: 'Enforce — block overages' },
] as const;

/** Prices, budgets and targets. They hold once they are saved. */
@Component({
  selector: 'qx-configuration-editor',
  imports: [IconButtonComponent, IconComponent, NumberFieldComponent, SelectComponent],
  host: { class: 'qx-card' },
  templateUrl: './configuration-editor.html',
  styleUrl: './configuration-editor.css',
})
export class ConfigurationEditorComponent {
  protected readonly governance = inject(Governance);
  private readonly injector = inject(Injector);
  private readonly pricing = viewChild<ElementRef<HTMLElement>>('pricing');
  private readonly budgets = viewChild<ElementRef<HTMLElement>>('budgets');

  protected readonly modes = MODES;
  protected readonly scopeTypes = COST_SCOPE_TYPES.map((value) => ({ value, label: value }));
  protected readonly percent = percent;
  protected readonly isOpen = signal(false);
  protected readonly canAddPricing = computed(() => {
    const { providerId, providerName, modelPattern } = this.governance.pricingForm();
    return [providerId, providerName, modelPattern].every((text) => text.trim());
  });
  protected readonly canAddBudget = computed(() => {
    const { scopeId, scopeName } = this.governance.budgetForm();
    return [scopeId, scopeName].every((text) => text.trim());
  });

  constructor() {
    effect(() => {
      const filled = this.governance.filled();
      if (!filled) return;
      this.isOpen.set(true);
      afterNextRender(() => this.goTo(filled.form), { injector: this.injector });
    });
  }

  protected changeMode(mode: CostConfigurationDraft['mode'] | null): void {
    if (mode) this.governance.change({ mode });
  }

  protected changeTarget(change: Partial<QualityTargets>): void {
    const targets = this.governance.configuration()?.qualityTargets;
    if (targets) this.governance.change({ qualityTargets: { ...targets, ...change } });
  }

  /** The number is what is left to say. */
  private goTo(form: 'pricing' | 'budget'): void {
    const fields = (form === 'pricing' ? this.pricing() : this.budgets())?.nativeElement;
    fields?.scrollIntoView({ block: 'center' });
    fields?.querySelector<HTMLInputElement>('input[type=number]')?.select();
  }
}
