/*
 * Edits the draft of the cost rules: the mode, the quality targets and, through two child
 * components, prices and budgets. Changes go into the draft held by Governance. When Governance
 * announces a form it has filled, the editor opens itself and takes the user to that form.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import type { CostConfigurationDraft, QualityTargets } from '#shared/governance/cost-quality';

import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import { BudgetRulesComponent } from './budget-rules';
import { Governance } from './governance';
import { NumberFieldComponent } from './number-field';
import { PriceRulesComponent } from './price-rules';

const MODES = [
  { value: 'off', label: 'Off — track only' },
  { value: 'observe', label: 'Observe — warn only' },
  { value: 'enforce', label: 'Enforce — block overages' },
] as const;

/** Prices, budgets and targets. They hold once they are saved. */
@Component({
  selector: 'qx-configuration-editor',
  imports: [
    BudgetRulesComponent,
    IconComponent,
    NumberFieldComponent,
    PriceRulesComponent,
    SelectComponent,
  ],
  host: { class: 'qx-card' },
  templateUrl: './configuration-editor.html',
  styleUrls: ['./settings-section.css', './configuration-editor.css'],
})
export class ConfigurationEditorComponent {
  protected readonly governance = inject(Governance);
  private readonly injector = inject(Injector);
  /**
   * Reading ElementRef yields the DOM element even where the template name stands on a component.
   */
  private readonly pricing = viewChild<string, ElementRef<HTMLElement>>('pricing', {
    read: ElementRef,
  });
  private readonly budgets = viewChild<string, ElementRef<HTMLElement>>('budgets', {
    read: ElementRef,
  });

  protected readonly modes = MODES;
  protected readonly isOpen = signal(false);

  constructor() {
    effect(() => {
      const filled = this.governance.filled();
      if (!filled) return;
      this.isOpen.set(true);
      // The scroll has to wait until the opened editor and the new form values are drawn. The
      // injector is passed because an effect's callback runs outside the injection context.
      afterNextRender(() => this.goTo(filled.form), { injector: this.injector });
    });
  }

  protected changeMode(mode: CostConfigurationDraft['mode'] | null): void {
    if (mode) this.governance.change({ mode });
  }

  protected changeTarget(change: Partial<QualityTargets>): void {
    const targets = this.governance.configuration()?.qualityTargets;
    // Governance.change replaces qualityTargets as a whole, so the targets that did not change are
    // copied in as well.
    if (targets) this.governance.change({ qualityTargets: { ...targets, ...change } });
  }

  /** The number is what is left to say. */
  private goTo(form: 'pricing' | 'budget'): void {
    const rules = form === 'pricing' ? this.pricing() : this.budgets();
    const fields = rules?.nativeElement.querySelector('form');
    fields?.scrollIntoView({ block: 'center' });
    // Selects the first number field, so typing replaces its value.
    fields?.querySelector<HTMLInputElement>('input[type=number]')?.select();
  }
}
