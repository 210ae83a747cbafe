/*
 * Lists the errors of the last validation and turns those that name a known step into buttons. The
 * step is found by the name inside the message, which is looked up among the steps of the model. A
 * click switches to the steps tab and then asks for the step to be focused.
 */
import { Component, Injector, afterNextRender, computed, inject } from '@angular/core';

import { allSteps } from '#shared/workflow/step-tree';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { namedStep } from './invalid-step-names';
import { OpenWorkflow } from './open-workflow';

/** What the last check found. An entry about a step leads to it. */
@Component({
  selector: 'qx-validation-panel',
  imports: [IconButtonComponent, IconComponent],
  host: { role: 'region', 'aria-label': 'Validation errors' },
  template: `
    <header>
      <qx-icon name="alert" [size]="16" />
      <strong role="status">{{ count() }}</strong>
      <button qxIconButton="x" label="Hide the errors" small (click)="hide()"></button>
    </header>
    <ul>
      @for (entry of entries(); track $index) {
        <li>
          @if (entry.stepId; as stepId) {
            <button type="button" (click)="show(stepId)">{{ entry.message }}</button>
          } @else {
            <span>{{ entry.message }}</span>
          }
          <code>{{ entry.path }}</code>
        </li>
      }
    </ul>
  `,
  styleUrl: './validation-panel.css',
})
export class ValidationPanelComponent {
  private readonly open = inject(OpenWorkflow);
  private readonly injector = inject(Injector);

  protected readonly entries = computed(() => {
    // What the text says may not be on the canvas.
    const model = this.open.mode() === 'visual' ? this.open.model() : null;
    // Nested steps are included. In text mode the map is empty, so entries stay plain text. When
    // two steps share a name, the later one wins.
    const ids = new Map(allSteps(model?.steps ?? []).map(({ id, name }) => [name, id]));
    return (this.open.validation()?.errors ?? []).map(({ path, message }) => ({
      path,
      message,
      stepId: ids.get(namedStep(message) ?? ''),
    }));
  });
  /**
   * The wording follows the number: 1 gives "1 problem keeps", 3 gives "3 problems keep".
   */
  protected readonly count = computed(() => {
    const { length } = this.entries();
    return length === 1
      ? '1 problem keeps this workflow from running'
      : `${length} problems keep this workflow from running`;
  });

  protected hide(): void {
    // Clears the shared result, not just this panel, so other readers of the validation see no
    // errors either.
    this.open.validation.set(null);
  }

  /** The same step can be asked for again. */
  protected show(stepId: string): void {
    this.open.setTab('steps');
    // The focus is requested only after the next render, when the tab just chosen has been drawn.
    // A click handler runs outside an injection context, hence the explicit injector.
    afterNextRender(() => this.open.focusedValidationStepId.set(stepId), {
      injector: this.injector,
    });
  }
}
