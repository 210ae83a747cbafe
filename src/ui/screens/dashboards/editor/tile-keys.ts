/*
 * Builds the key handler for the element around the tiles. It joins the held modifiers and the key
 * into a name, looks that up among the edits, and otherwise walks, opens settings or deletes. It
 * acts on the selected widget, which is the focused one because a tile selects itself on focus.
 */
import { inject } from '@angular/core';

import type { DashboardWidget } from '#shared/dashboards/definition';

import { nextInTurn } from '../../../kit/menu/arrow-keys';
import { OpenDashboard } from './open-dashboard';
import { WidgetEdits } from './widget-edits';

type Act = (widget: DashboardWidget, edits: WidgetEdits) => unknown;

/**
 * The names must have the form the handler builds. With Alt and Shift both held,
 * "Alt+Shift+ArrowLeft" matches none.
 */
const EDITS: Readonly<Record<string, Act>> = {
  'Alt+ArrowLeft': (widget, edits) => edits.move(widget, -1),
  'Alt+ArrowRight': (widget, edits) => edits.move(widget, 1),
  'Shift+ArrowLeft': (widget, edits) => edits.adjust(widget, { w: -1 }),
  'Shift+ArrowRight': (widget, edits) => edits.adjust(widget, { w: 1 }),
  'Shift+ArrowUp': (widget, edits) => edits.adjust(widget, { h: -1 }),
  'Shift+ArrowDown': (widget, edits) => edits.adjust(widget, { h: 1 }),
};
const STEPS: Readonly<Record<string, 1 | -1>> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  ArrowRight: 1,
  ArrowDown: 1,
};

/**
 * What the keys do at a widget of the editor: arrows walk, with Shift they resize and with Alt they
 * move it. Enter opens its settings, Delete removes it.
 */
export function tileKeys(
  openSettings: (widget: DashboardWidget) => unknown,
): (event: KeyboardEvent) => void {
  // Injected here and not in the handler, so `tileKeys` must be called in an injection context.
  const open = inject(OpenDashboard);
  const edits = inject(WidgetEdits);
  return (event) => {
    const tile = event.target;
    const widget = open.selected();
    // Keys pressed in a button inside a tile are left alone.
    if (!(tile instanceof HTMLElement) || !tile.matches('qx-widget-tile') || !widget) return;
    const held = [event.altKey && 'Alt', event.shiftKey && 'Shift'].filter(Boolean);
    const act = EDITS[[...held, event.key].join('+')];
    const step = held.length === 0 ? STEPS[event.key] : undefined;
    const list = event.currentTarget instanceof HTMLElement ? event.currentTarget : undefined;
    const tiles = [...(list?.querySelectorAll<HTMLElement>('qx-widget-tile') ?? [])];
    if (act) act(widget, edits);
    else if (step) nextInTurn(tiles, tile, step)?.focus();
    else if (event.key === 'Enter') openSettings(widget);
    else if (event.key === 'Delete') {
      // Found before the removal, while the tile is still listed. Behind the last tile there is
      // none, so the one before it gets the focus.
      const next = tiles[tiles.indexOf(tile) + 1] ?? tiles.at(-2);
      open.removeWidget(widget.id);
      next?.focus();
    } else return;
    // Reached only by keys that were handled; others keep their usual effect.
    event.preventDefault();
  };
}
