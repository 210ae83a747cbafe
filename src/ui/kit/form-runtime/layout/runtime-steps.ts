/*
 * Turns the flat list of fields and the layout into what the form draws: fields are gathered into
 * groups, groups into steps, and hidden fields are then taken out. The session runs these in that
 * order and derives each from the one before. The functions change none of their arguments and
 * return new objects, which is why a comparison of groups is needed to tell a real change from a
 * mere recalculation.
 */
import type { FormRuntimeState } from '#shared/forms/evaluation/runtime-state';
import type { FormSection } from '#shared/forms/layout';
import { pageOfField } from '#shared/forms/page-of-field';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** Fields that stand together. */
export interface RuntimeGroup {
  /**
   * Not unique across steps: a group whose fields are on two pages appears in both with the same
   * id.
   */
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly fields: readonly AppFormField[];
  /**
   * Null when the section names no page.
   */
  readonly page: string | null;
  readonly collapsible: boolean;
  readonly collapsedByDefault: boolean;
  readonly appearance: NonNullable<FormSection['appearance']>;
}

/** What is filled in before "Next". */
export interface RuntimeStep {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /** Shows what was entered, instead of fields. */
  readonly review: boolean;
  /**
   * May be empty for a page on which no field stands; the page is a step all the same.
   */
  readonly groups: readonly RuntimeGroup[];
}

type Layout = FormLayout | null | undefined;

/**
 * Fills in what a section leaves open, so that readers of a group need no defaults.
 */
const groupOf = (
  { id, title, ...section }: Partial<FormSection> & Pick<FormSection, 'id' | 'title'>,
  fields: readonly AppFormField[],
): RuntimeGroup => ({
  id,
  title,
  description: section.description ?? '',
  fields,
  page: section.page ?? null,
  collapsible: section.collapsible ?? false,
  collapsedByDefault: section.collapsedByDefault ?? false,
  appearance: section.appearance ?? 'plain',
});

/** Fields without a known section come last. */
export function runtimeGroups(fields: readonly AppFormField[], layout: Layout): RuntimeGroup[] {
  const sections = layout?.sections ?? [];
  const known = new Set(sections.map(({ id }) => id));
  // Holds fields without a section as well as those that name one the layout lacks, so no field
  // gets lost.
  const others = fields.filter(({ section }) => !known.has(section ?? ''));
  const groups = [
    ...sections.map((each) =>
      groupOf(
        each,
        fields.filter(({ section }) => section === each.id),
      ),
    ),
    groupOf({ id: '__ungrouped', title: 'Other' }, others),
  ].filter((group) => group.fields.length > 0);
  // Without sections, "Other" would be a heading over the whole form, so one untitled group takes
  // its place. With sections, no groups are left only if there are no fields, and the result is
  // then one empty group.
  const isWhole = sections.length === 0 || groups.length === 0;
  return isWhole ? [groupOf({ id: '__all', title: '' }, fields)] : groups;
}

export function runtimeSteps(
  groups: readonly RuntimeGroup[],
  layout: Layout,
  isPageVisible: (id: string) => boolean,
): RuntimeStep[] {
  // Pages win over the mode: a layout that has them gets one step for each visible page, even if
  // its mode is not "stepper".
  const pages = layout?.pages ?? [];
  if (pages.length > 0) {
    // With fields a and b on the first page and c on the second, one section becomes two groups: a
    // and b in the first step, c in the next.
    return pages
      .filter(({ id }) => isPageVisible(id))
      .map(({ id, title, description = '', review = false }) => ({
        id,
        title,
        description,
        review,
        groups: groups
          .map((group) => ({
            ...group,
            fields: group.fields.filter((field) => pageOfField(field, layout) === id),
          }))
          .filter((group) => group.fields.length > 0),
      }));
  }
  // Neither pages nor a stepper: everything stands in a single step.
  if (layout?.mode !== 'stepper') {
    return [{ id: '__form', title: '', description: '', review: false, groups }];
  }
  return groups.map((group) => {
    const { id, title, description } = group;
    // The step says both already.
    return {
      id,
      title,
      description,
      review: false,
      groups: [{ ...group, title: '', description: '' }],
    };
  });
}

/** The groups with what the rules of the form let the user see. */
export const visibleGroups = (
  { groups }: Pick<RuntimeStep, 'groups'>,
  state: FormRuntimeState,
  leftOut: AppFormField | undefined,
): RuntimeGroup[] =>
  groups
    .map((group) => ({
      ...group,
      fields: group.fields.filter(
        (field) =>
          field !== leftOut &&
          state.fields.get(field.id)?.visible &&
          state.sections.get(field.section ?? '')?.visible !== false,
      ),
    }))
    .filter(({ fields }) => fields.length > 0);

/** Whether the user sees the same: a key press draws no group anew. */
export const areSameGroups = (
  some: readonly RuntimeGroup[],
  others: readonly RuntimeGroup[],
): boolean =>
  some.length === others.length &&
  some.every(({ fields, ...group }, index) => {
    // Fields must be the same objects in the same order, while the rest is compared as text.
    // Groups filtered anew after a key press therefore count as equal as long as the same fields
    // are visible.
    const { fields: otherFields = [], ...other } = others[index] ?? {};
    return (
      fields.length === otherFields.length &&
      fields.every((field, place) => field === otherFields[place]) &&
      JSON.stringify(group) === JSON.stringify(other)
    );
  });
