import { Component, input } from '@angular/core';

/** A part of an area, with what can be added to it at the end of its heading (`[aside]`). */
@Component({
  selector: 'section[qxAreaBlock]',
  host: { '[attr.aria-label]': 'heading()' },
  template: `
    <header>
      <div>
        <h3>{{ heading() }}</h3>
        @if (hint()) {
          <p class="qx-hint">{{ hint() }}</p>
        }
      </div>
      <ng-content select="[aside]" />
    </header>
    <ng-content />
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--qx-space-2);
    }

    header {
      display: flex;
      gap: var(--qx-space-3);
      align-items: center;
      justify-content: space-between;
      min-height: var(--qx-control-small);
    }

    h3 {
      font-size: var(--qx-type-control);
    }
  `,
})
export class AreaBlockComponent {
  readonly heading = input.required<string>({ alias: 'qxAreaBlock' });
  readonly hint = input('');
}
