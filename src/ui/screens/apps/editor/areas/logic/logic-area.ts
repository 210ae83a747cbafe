import { Component, ElementRef, Injector, afterNextRender, inject, signal } from '@angular/core';

import { IconComponent } from '../../../../../kit/icon/icon';
import { FormBuilder } from '../../form-builder';
import { addCalculation, addLogicRule } from '../../layout-edits';
import { OpenApp } from '../../open-app';
import { AreaBlockComponent } from '../area-block';
import { CalculationRowComponent } from './calculation-row';
import { duplicateLogicRule } from './logic-edits';
import { RuleCardComponent } from './rule-card';

/** What the form does by itself while somebody fills it in. */
@Component({
  selector: 'qx-logic-area',
  imports: [AreaBlockComponent, CalculationRowComponent, IconComponent, RuleCardComponent],
  templateUrl: './logic-area.html',
  styleUrl: './logic-area.css',
})
export class LogicAreaComponent {
  private readonly open = inject(OpenApp);
  protected readonly builder = inject(FormBuilder);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** One at a time: the others read as sentences. */
  protected readonly openRule = signal('');

  protected toggle(id: string): void {
    this.openRule.update((open) => (open === id ? '' : id));
  }

  protected addRule(): void {
    if (this.open.edit(addLogicRule)) this.show(this.builder.layout().rules.at(-1)?.id);
  }

  protected addCalculation(): void {
    this.open.edit(addCalculation);
  }

  protected act(action: string, id: string): void {
    const { rules } = this.builder.layout();
    const index = rules.findIndex((rule) => rule.id === id);
    if (action === 'duplicate') {
      this.open.editLayout((layout) => void duplicateLogicRule(layout.rules, id));
      this.show(this.builder.layout().rules[index + 1]?.id);
    } else {
      this.open.editLayout((layout) => void layout.rules.splice(index, 1));
      this.focus((rules[index + 1] ?? rules[index - 1])?.id);
    }
  }

  private show(id = ''): void {
    this.openRule.set(id);
    this.focus(id);
  }

  private focus(id = ''): void {
    const focus = () => {
      const rule = this.element.querySelector(`[data-rule-id="${CSS.escape(id)}"] .head`);
      const place = rule ?? this.element.querySelector('[aside]');
      if (place instanceof HTMLElement) place.focus();
    };
    afterNextRender(focus, { injector: this.injector });
  }
}
