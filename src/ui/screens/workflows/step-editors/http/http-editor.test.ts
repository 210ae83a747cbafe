/*
 * Runs the HTTP editor in a small host that plays its parent: it holds the step, applies each
 * emitted change and passes the result back in. The test picks the same variable with the first
 * three pickers, then checks where the cursor stands and what the step holds.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { produce } from 'immer';

import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep } from '#shared/workflow/samples';

import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import type { Change } from '../../editing/workflow-editing';
import { HttpEditorComponent } from './http-editor';

@Component({
  imports: [HttpEditorComponent],
  template: `<qx-http-editor [step]="step()" [varsAll]="groups" (changed)="apply($event)" />`,
})
class HostComponent {
  readonly step = signal(
    sampleStep('s', 'HTTP_REQUEST', { url: '/users/', params: { page: 2 }, body: 'id:' }),
  );
  readonly groups = [{ label: 'Context', items: [{ token: 'today', label: 'today' }] }];
  apply(change: Change<WorkflowStep>): void {
    // Immer throws if a recipe both alters the draft and returns a value. Changes written as a
    // bare assignment do return one, so void drops it.
    this.step.update((step) => produce(step, (draft) => void change(draft)));
  }
}

let bridge: ReturnType<typeof installFakeBridge>;
beforeEach(() => (bridge = installFakeBridge()));
afterEach(() => bridge.remove());

it('adds picked variables: to an address without a blank, elsewhere after one', async () => {
  // Both requests for the integrations fail here. The store takes a failure for an empty list, so
  // the editor still settles.
  for (const channel of ['integrations:list', 'integrations:connector-provenance-list'] as const) {
    bridge.answer(channel, () => {
      throw new Error('Not yet.');
    });
  }
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(HostComponent);
  // Elements take the focus only while they are in the document, and the checks below read
  // document.activeElement.
  document.body.replaceChildren(fixture.nativeElement);
  await fixture.whenStable();
  for (const index of [0, 1, 2]) {
    document.querySelectorAll<HTMLElement>('qx-variable-picker button')[index]?.click();
    await fixture.whenStable();
    document.querySelector<HTMLElement>('[role=option]')?.click();
    await fixture.whenStable();
    // The user goes on writing behind it.
    const field = document.activeElement as HTMLInputElement;
    expect(field.value.slice(0, field.selectionEnd ?? 0)).toMatch(/\{\{ today \}\}$/);
  }
  // The number 2 became text, and the params object became a list of pairs, because an edit stores
  // the pairs back in that form.
  expect(fixture.componentInstance.step().inputs).toEqual({
    url: '/users/{{ today }}',
    params: [{ key: 'page', value: '2 {{ today }}' }],
    body: 'id: {{ today }}',
  });
});
