/*
 * Changes the layout of a dashboard by writing straight into an immer draft, so callers run these
 * functions inside an edit. Widgets lie in one flat list across all sections, and their order
 * there is their order on the page. Which widgets a section shows is asked of `sectionsOf`, since
 * a widget may name a section that doesn't exist.
 */
import type { Draft } from 'immer';

import type { WidgetLayout } from '#shared/dashboards/definition';
import type { Dashboard } from '#shared/records/dashboard';

import { sectionsOf } from '../view/sections';

/** A dashboard that an edit writes into. */
export type DashboardDraft = Draft<Dashboard>;

export interface TileSize {
  readonly w: number;
  readonly h: number;
}

/** The size, as far as the widget allows it. */
export const withinLimits = (
  { w, h }: TileSize,
  { minW, maxW, minH, maxH }: WidgetLayout,
): TileSize => ({ w: clamp(w, minW, maxW), h: clamp(h, minH, maxH) });

const clamp = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(most, value));

export function resizeWidget(draft: DashboardDraft, id: string, size: TileSize): void {
  const widget = draft.widgets.find((each) => each.id === id);
  if (widget) Object.assign(widget.layout, withinLimits(size, widget.layout));
}

/**
 * Puts a widget at a position of a section, counted without itself. Past the end, or without a
 * position, it is the last one.
 */
export function moveWidget(
  draft: DashboardDraft,
  id: string,
  sectionId: string,
  position = Number.MAX_SAFE_INTEGER,
): void {
  const widget = draft.widgets.find((each) => each.id === id);
  const section = sectionsOf(draft).find((each) => each.id === sectionId);
  if (!widget || !section) return;
  const others = section.widgets.filter((each) => each.id !== id);
  const isThere = others.length < section.widgets.length;
  const before = section.widgets.findIndex((each) => each.id === id);
  // With three others, position 9 means place 3, so a widget that is last already causes no
  // change.
  if (isThere && before === Math.min(position, others.length)) return;

  draft.widgets = draft.widgets.filter((each) => each.id !== id);
  const next = others[position]?.id;
  const last = others.at(-1)?.id;
  // Goes before the widget that now holds the position, else behind the section's last one. In an
  // empty section the search gives -1 + 1 = 0, and the widget goes to the end of the list.
  const place = next
    ? draft.widgets.findIndex((each) => each.id === next)
    : draft.widgets.findIndex((each) => each.id === last) + 1 || draft.widgets.length;
  draft.widgets.splice(place, 0, widget);
  widget.sectionId = sectionId;
}

export function moveSection(draft: DashboardDraft, id: string, step: 1 | -1): void {
  const from = draft.sections.findIndex((each) => each.id === id);
  const to = from + step;
  if (from < 0 || to < 0 || to >= draft.sections.length) return;
  // The inner splice runs first, so `to` counts without the moved section.
  draft.sections.splice(to, 0, ...draft.sections.splice(from, 1));
  for (const [order, section] of draft.sections.entries()) section.order = order;
}

/** With its widgets. One section always stays. */
export function removeSection(draft: DashboardDraft, id: string): void {
  if (draft.sections.length < 2) return;
  // Collected while the section still exists, including widgets it shows without being named by
  // them.
  const gone = new Set(
    sectionsOf(draft)
      .find((each) => each.id === id)
      ?.widgets.map((widget) => widget.id),
  );
  draft.widgets = draft.widgets.filter((each) => !gone.has(each.id));
  draft.sections = draft.sections.filter((each) => each.id !== id);
}
