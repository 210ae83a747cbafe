/*
 * Edits what the widget is and how much room it takes on the dashboard. Sizes run in a circle:
 * extents derives the current size and limits from the layout in the WidgetDraft, and step and
 * typeSize compute a new size and pass it to resize, which brings it within those limits and
 * stores it. The draft then updates extents in turn.
 */
import { Component, computed, inject } from '@angular/core';

import type { WidgetLayout } from '#shared/dashboards/definition';
import { GRID_COLUMNS, WIDGET_TYPE_CATALOGUE } from '#shared/dashboards/widget-types';

import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import { WidgetDraft } from './widget-draft';

/**
 * Used only to tell the user roughly how tall the widget gets: 4 rows read as about 300px.
 */
const ROW_HEIGHT = 75;

const PRESETS = [
  { label: 'Compact (3×2)', w: 3, h: 2 },
  { label: 'Standard (6×4)', w: 6, h: 4 },
  { label: 'Wide (12×4)', w: 12, h: 4 },
  { label: 'Full Table (12×6)', w: 12, h: 6 },
];

/** What the widget is, and its place on the dashboard. */
@Component({
  selector: 'qx-widget-general-tab',
  imports: [IconButtonComponent, SelectComponent],
  templateUrl: './general-tab.html',
  styleUrls: ['./settings-tab.css', './general-tab.css'],
})
export class GeneralTabComponent {
  protected readonly draft = inject(WidgetDraft);

  protected readonly presets = PRESETS;
  protected readonly types = WIDGET_TYPE_CATALOGUE.map(({ type, name, description }) => ({
    value: type as string,
    label: name,
    description,
  }));
  protected readonly description = computed(
    () => this.types.find(({ value }) => value === this.draft.widget().type)?.description,
  );
  /**
   * Null stands for the main section, which has no id of its own. The list is made once, on
   * creation.
   */
  protected readonly sections = [
    { value: null, label: 'Main / Default Section' },
    ...this.draft.dashboard.sections.map(({ id, title }) => ({ value: id, label: title })),
  ];
  protected readonly columns = Array.from({ length: GRID_COLUMNS }, (_, index) => index);

  /** Both sides of the widget, in units of the grid. */
  protected readonly extents = computed(() => {
    const { w, minW, maxW, h, minH, maxH } = this.draft.widget().layout;
    // With || a size or limit of 0 counts as unset as well, and gets the default.
    const width = w || GRID_COLUMNS;
    const height = h || 3;
    return [
      {
        side: 'w',
        label: 'Width Span',
        size: width,
        text: `${width} / ${GRID_COLUMNS} col`,
        min: minW || 1,
        max: maxW || GRID_COLUMNS,
      },
      {
        side: 'h',
        label: 'Height (Row Units)',
        size: height,
        text: `${height} rows (~${height * ROW_HEIGHT}px)`,
        min: minH || 1,
        max: maxH || 12,
      },
    ] as const;
  });

  protected resize(change: Partial<Pick<WidgetLayout, 'w' | 'h'>>): void {
    // A copy, because the loop below assigns to it and the layout in the draft must not change
    // before it is set.
    const layout = { ...this.draft.widget().layout, ...change };
    for (const { side, min, max } of this.extents()) {
      if (change[side] !== undefined) {
        // Sides that the change does not name keep their size. With limits of 1 and 12, 15 becomes
        // 12, 4.6 becomes 5 and 0 becomes 1. The fallback to min also catches NaN, which would
        // otherwise pass through both Math.min and Math.max.
        layout[side] = Math.max(min, Math.min(max, Math.round(change[side]) || min));
      }
    }
    this.draft.set({ layout });
  }

  /**
   * Starts from the size shown, defaults included: a layout without a height shows 3, so one step
   * up gives 4.
   */
  protected step(side: 'w' | 'h', by: -1 | 1): void {
    const size = this.extents().find((extent) => extent.side === side)?.size ?? 0;
    this.resize({ [side]: size + by });
  }

  /** The field shows the size that it led to. */
  protected typeSize(side: 'w' | 'h', element: HTMLInputElement): void {
    this.resize({ [side]: element.valueAsNumber || 0 });
    // Written by hand because the layout may not have changed. Typing 20 where 12 is both the size
    // and the limit leads to 12 again, and a binding would see nothing to update.
    element.value = String(this.draft.widget().layout[side]);
  }
}
