import type {
  DashboardDefinition,
  DashboardSection,
  DashboardWidget,
} from '#shared/dashboards/definition';

export interface FilledSection extends DashboardSection {
  readonly widgets: readonly DashboardWidget[];
}

/** The sections with their widgets. A widget without a section of the dashboard is in the first. */
export function sectionsOf({ sections, widgets }: DashboardDefinition): readonly FilledSection[] {
  const known = new Set(sections.map(({ id }) => id));
  return sections.map((section, position) => ({
    ...section,
    widgets: widgets.filter(({ sectionId = '' }) =>
      known.has(sectionId) ? sectionId === section.id : position === 0,
    ),
  }));
}
