/*
 * Draws the rules editor inside a small host that plays the parent: changes that the editor emits
 * are applied to the host's condition with immer, and the result flows back in through the
 * binding. The tests click buttons, emit from the picker or apply changes to the host directly.
 * Before they read the page they wait for the fixture to be stable, because fields and focus
 * follow only after a render.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { produce } from 'immer';
import { expect, it } from 'vitest';

import type { ConditionGroup } from '#shared/workflow/definition';

import type { Change } from '../../editing/workflow-editing';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { RulesEditorComponent } from './rules-editor';

@Component({
  imports: [RulesEditorComponent],
  template: `<qx-rules-editor [condition]="condition()" (changed)="apply($event)" />`,
})
class HostComponent {
  readonly condition = signal({} as ConditionGroup);
  /**
   * `void` drops what the change returns. Many changes are assignments and so return the assigned
   * value, and immer throws when a recipe both modifies its draft and returns something else.
   */
  apply(change: Change<ConditionGroup>): void {
    this.condition.update((condition) => produce(condition, (draft) => void change(draft)));
  }
}

/**
 * Takes a partial condition, so that a test can leave out the rules.
 */
async function draw(condition: Partial<ConditionGroup>) {
  const fixture = TestBed.createComponent(HostComponent);
  const { componentInstance: host, nativeElement: page } = fixture;
  host.condition.set(condition as ConditionGroup);
  await fixture.whenStable();
  const click = async (name: string) => {
    const buttons: HTMLElement[] = [...page.querySelectorAll('button')];
    // A button without an `ariaLabel` goes by its text. If none has the name, nothing is clicked
    // and the expectations that follow fail.
    buttons.find((button) => (button.ariaLabel ?? button.textContent?.trim()) === name)?.click();
    await fixture.whenStable();
  };
  return { fixture, host, page, click };
}

it('gives a condition without rules its first one, and takes it away again', async () => {
  const { host, click, page } = await draw({ match: 'any' });
  await click('Add rule');
  const rule = { variable: '', operator: 'equals', value: '' };
  expect(host.condition()).toEqual({ match: 'any', rules: [rule] });
  // The new row did not exist at the click, so this holds only because the focus moves after the
  // render.
  expect(document.activeElement).toBe(page.querySelector('li input'));
  await click('Remove rule');
  expect(host.condition()).toEqual({ match: 'any', rules: [] });
});

it('keeps the value of a rule while its operator compares with nothing', async () => {
  const rule = { variable: 'results.a', operator: 'equals', value: 'x' } as const;
  const { fixture, host, page } = await draw({ match: 'all', rules: [rule] });
  // Looked up afresh each time, since the field leaves the page while the operator takes no value.
  const valueField = () => page.querySelector('input.value');
  host.apply(({ rules: [first] }) => (first!.operator = 'isEmpty'));
  await fixture.whenStable();
  expect(valueField()).toBeNull();
  host.apply(({ rules: [first] }) => (first!.operator = 'matches'));
  await fixture.whenStable();
  expect(valueField().value).toBe('x');
  expect(valueField().placeholder).toBe('regex pattern, e.g. ^\\d+$ or /pattern/gi');
});

it('replaces the variable by the picked one, without its braces', async () => {
  const { fixture, host } = await draw({
    match: 'all',
    rules: [{ variable: 'old', operator: 'equals', value: '' }],
  });
  const picker = fixture.debugElement.query(By.directive(VariablePickerComponent));
  // Emits the picker's output without opening it. No wait is needed, as the host's signal is
  // updated within the same call.
  picker.componentInstance.pick.emit('{{ results.status }}');
  expect(host.condition().rules[0]?.variable).toBe('results.status');
});
