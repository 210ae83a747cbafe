/*
 * Mounts the workflow canvas in a small host component, so that tests can drive it through the
 * page. A describe calls cleanUpAfterCanvas to register its hooks, and a test then awaits
 * openCanvas, which opens a sample workflow in the host's record and returns the host with its
 * helpers. Host and canvas share that record, and an effect of the host notes the step names
 * whenever its value changes.
 */
import { Component, effect, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach } from 'vitest';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleWorkflow } from '#shared/workflow/samples';

import { RecordEditing } from '../../../services/editing/record-editing';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { WorkflowCanvasComponent } from './workflow-canvas';

@Component({
  imports: [WorkflowCanvasComponent],
  template: `<qx-workflow-canvas
    [record]="record"
    [focusedStepId]="focused()"
    [invalidStepNames]="['b']"
  />`,
})
class HostComponent {
  readonly record = new RecordEditing<WorkflowDefinition>();
  readonly workflow = this.record.value;
  readonly focused = signal<string | null>(null);
  /** The names of the steps after each change. */
  readonly heard: string[] = [];
  /**
   * Steps a and b give 'a,b'; an absent workflow gives the same text as one without steps.
   */
  readonly names = () =>
    this.workflow()
      ?.steps.map(({ name }) => name)
      .join() ?? '';

  constructor() {
    effect(() => void this.heard.push(this.names()));
  }
}

/** For a `describe` whose tests open a canvas. */
export function cleanUpAfterCanvas(): void {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => (bridge = installFakeBridge()));
  afterEach(() => {
    bridge.remove();
    // Since find searches the whole document, a page left here could answer for the next test.
    document.body.replaceChildren();
  });
}

/** Shows the steps as a host of the canvas does, with one of them open. */
export async function openCanvas(steps: readonly WorkflowStep[], opened: string | null = null) {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(HostComponent);
  const host = fixture.componentInstance;
  host.record.open(sampleWorkflow(steps));
  host.focused.set(opened);
  const page: HTMLElement = fixture.nativeElement;
  document.body.append(page);
  const settle = async () => {
    await new Promise((resolve) => requestAnimationFrame(resolve));
    await fixture.whenStable();
  };
  await settle();
  // Settling has already run the effect for the opening, so from here on the list holds what the
  // test itself causes.
  host.heard.length = 0;
  const find = <Found extends HTMLElement>(selector: string) => {
    const found = document.querySelector<Found>(selector);
    if (!found) throw new Error(`There is no ${selector}.`);
    return found;
  };
  return { host, page, settle, find };
}
