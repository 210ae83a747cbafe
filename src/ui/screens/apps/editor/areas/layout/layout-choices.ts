/*
 * Lists the choices for the look of a form and for the appearance of its parts. It is plain data:
 * the layout area hands it to its template, and a chosen value is stored under the `key` of its
 * entry.
 */
import type { CurrentFormLayout } from '#shared/forms/migrate';

/**
 * A further setting needs its name here, a place in the tuple and an entry in the list.
 */
type Setting = 'mode' | 'orientation' | 'spacing' | 'labelPlacement';

/**
 * `Key` binds the options to that one setting, so a spacing value listed under 'orientation' does
 * not compile.
 */
interface LayoutChoice<Key extends Setting> {
  readonly key: Key;
  readonly label: string;
  readonly options: readonly { readonly value: CurrentFormLayout[Key]; readonly label: string }[];
}

/** How the whole form is drawn, in the order in which the builder asks for it. */
export const LAYOUT_CHOICES: readonly [
  LayoutChoice<'mode'>,
  LayoutChoice<'orientation'>,
  LayoutChoice<'spacing'>,
  LayoutChoice<'labelPlacement'>,
] = [
  {
    key: 'mode',
    label: 'Form Layout Mode',
    options: [
      { value: 'default', label: 'Default — single page' },
      { value: 'stepper', label: 'Stepper wizard' },
      {
        value: 'workbench',
        label: 'Workbench — picker, fields and live preview side by side',
      },
      { value: 'split', label: 'Split — fields on the left, the result on the right' },
    ],
  },
  {
    key: 'orientation',
    label: 'Stepper Orientation',
    options: [
      { value: 'horizontal', label: 'Horizontal' },
      { value: 'vertical', label: 'Vertical' },
    ],
  },
  {
    key: 'spacing',
    label: 'Form spacing',
    options: [
      { value: 'compact', label: 'Compact' },
      { value: 'comfortable', label: 'Comfortable' },
      { value: 'spacious', label: 'Spacious' },
    ],
  },
  {
    key: 'labelPlacement',
    label: 'Label position',
    options: [
      { value: 'top', label: 'Above fields' },
      { value: 'left', label: 'Beside fields' },
    ],
  },
];

/**
 * `as const` keeps the literal values, which would otherwise widen to string.
 */
export const APPEARANCES = [
  { value: 'plain' as const, label: 'Plain' },
  { value: 'card' as const, label: 'Card' },
  { value: 'notice' as const, label: 'Notice' },
];
