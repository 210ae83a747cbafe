/*
 * Draws each edge as an SVG path and skips those whose `d` is empty. An edge without a kind counts
 * as `flow`, and one of kind `beside` starts at a port but gets no arrow. Paths find their arrow
 * by id, so the ids in the defs and in `marker-end` must be built alike. The host is one pixel
 * large and lets its content overflow, and it takes no pointer events, so the lines do not block
 * clicks.
 */
import { Component, input } from '@angular/core';

import type { EdgeDrawing } from './edge-drawing';

/** The lines between the cards, from port to arrow. */
@Component({
  selector: 'svg[qxCanvasLines]',
  host: { width: '1', height: '1', 'aria-hidden': 'true' },
  template: `
    <svg:defs>
      @for (kind of ['flow', 'dependency']; track kind) {
        <svg:marker
          markerUnits="userSpaceOnUse"
          markerWidth="10"
          markerHeight="10"
          refX="12"
          refY="5"
          orient="auto"
          [attr.id]="'canvas-arrow-' + kind"
        >
          <svg:path d="M 1 1 L 9 5 L 1 9 z" [class]="kind" />
        </svg:marker>
      }
      <svg:marker
        id="canvas-port"
        markerUnits="userSpaceOnUse"
        markerWidth="12"
        markerHeight="12"
        refX="6"
        refY="6"
      >
        <svg:circle cx="6" cy="6" r="5" />
      </svg:marker>
    </svg:defs>
    @for (drawing of lines(); track drawing.id) {
      @if (drawing.d) {
        <svg:path
          [attr.d]="drawing.d"
          [class]="drawing.edge.kind ?? 'flow'"
          marker-start="url(#canvas-port)"
          [attr.marker-end]="
            drawing.edge.kind === 'beside'
              ? null
              : 'url(#canvas-arrow-' + (drawing.edge.kind ?? 'flow') + ')'
          "
        />
      }
    }
  `,
  styles: `
    :host {
      position: absolute;
      overflow: visible;
      pointer-events: none;
    }

    path {
      fill: none;
      stroke-width: 1.75;
    }

    :host > :is(.flow, .beside) {
      stroke: var(--qx-border-strong);
    }

    :host > .flow {
      stroke-dasharray: 3 3;
    }

    :host > .dependency {
      stroke: var(--qx-info);
      stroke-dasharray: 7 5;
    }

    marker .flow {
      fill: var(--qx-border-strong);
    }

    marker .dependency {
      fill: var(--qx-info);
    }

    marker circle {
      fill: var(--qx-border-strong);
    }
  `,
})
export class CanvasLinesComponent {
  /**
   * The alias equals the attribute in the selector, so one binding on the svg both creates the
   * component and hands it the lines.
   */
  readonly lines = input.required<readonly EdgeDrawing[]>({ alias: 'qxCanvasLines' });
}
