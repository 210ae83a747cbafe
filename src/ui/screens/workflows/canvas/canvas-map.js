/**
 * Shows the layout in small, with a button for each node and a frame around the part in view.
 * `size` gives the extent of the drawing, and both the marks and the frame are expressed as
 * percentages of it, so they stay aligned at whatever size the map is shown. Marks come from the
 * layout and the edited steps, while an effect writes the frame straight to its style. Clicks
 * change nothing here: they go out through `chosen` and `resetView`.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, effect, inject, input, output, viewChild, } from '@angular/core';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { isControlType } from '../editing/step-lifecycle';
import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';
import {} from './layout';
/**
 * Room to the right of and below the outermost cards, in pixels of the drawing.
 */
const AROUND = 60;
/** The whole workflow at a glance. A click on a card brings it into view. */
let CanvasMapComponent = class CanvasMapComponent {
    editing = inject(WorkflowEditing);
    view = inject(CanvasView);
    /**
     * Required, so reading it before the template has rendered throws; the effect below is its
     * reader.
     */
    frame = viewChild.required('frame');
    layout = input.required();
    resetView = output();
    chosen = output();
    /**
     * The layout must hold a node, as `Math.max` of nothing is -Infinity. A rightmost card at x
     * 520 with width 320 gives 840 + 60 = 900.
     */
    size = computed(() => {
        const nodes = this.layout().nodes;
        return {
            width: Math.max(...nodes.map(({ x, width }) => x + width)) + AROUND,
            height: Math.max(...nodes.map(({ y, height }) => y + height)) + AROUND,
        };
    });
    marks = computed(() => {
        const size = this.size();
        const places = this.editing.places();
        return this.layout().nodes.map((node) => {
            // The trigger and the end have no step in `places`, so they get a fixed name and no
            // kind.
            const step = places.get(node.id)?.step;
            return {
                node,
                name: step?.name ?? (node.type === 'trigger' ? 'Trigger' : 'Complete'),
                kind: step && (isControlType(step.type) ? 'control' : 'step'),
                left: (node.x / size.width) * 100,
                top: (node.y / size.height) * 100,
                width: (node.width / size.width) * 100,
                height: (node.height / size.height) * 100,
            };
        });
    });
    constructor() {
        // By itself, as the drawing: a pan changes nothing else on the map.
        effect(() => {
            const { panX, panY, zoom, viewportWidth, viewportHeight } = this.view;
            const { width, height } = this.size();
            const { style } = this.frame().nativeElement;
            // Turns viewport pixels into drawing pixels and into percent at once. With zoom 0.5, a
            // pan of -450 and a width of 1800, left is 450 * 200 / 1800 = 50 %.
            const scale = 100 / zoom();
            style.left = `${(-panX() * scale) / width}%`;
            style.top = `${(-panY() * scale) / height}%`;
            style.width = `${(viewportWidth() * scale) / width}%`;
            style.height = `${(viewportHeight() * scale) / height}%`;
        });
    }
};
// Cancelling mousedown on the host keeps the focus where it was when somebody clicks the map.
CanvasMapComponent = __decorate([
    Component({
        selector: 'qx-canvas-map',
        imports: [IconButtonComponent],
        host: { role: 'group', 'aria-label': 'Map', '(mousedown)': '$event.preventDefault()' },
        template: `
    <header>
      Map
      <button
        qxIconButton="maximize"
        small
        label="Reset view"
        [size]="13"
        (click)="resetView.emit()"
      ></button>
    </header>
    <div class="area">
      @for (mark of marks(); track mark.node.id) {
        <button
          type="button"
          tabindex="-1"
          [class]="mark.kind"
          [class.is-active]="view.expandedId() === mark.node.id"
          [title]="mark.name"
          [attr.aria-label]="mark.name"
          [style.left.%]="mark.left"
          [style.top.%]="mark.top"
          [style.width.%]="mark.width"
          [style.height.%]="mark.height"
          (click)="chosen.emit(mark.node)"
        ></button>
      }
      <span #frame class="frame"></span>
    </div>
  `,
        styleUrl: './canvas-map.css',
    })
], CanvasMapComponent);
export { CanvasMapComponent };
