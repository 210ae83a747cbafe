/*
 * Maps each field type to the component that draws it and the frame around it. One table serves
 * fields that stand on their own; a second, smaller one serves members of rows and groups and
 * mostly reuses looks of the first. Callers go through the two lookups of fieldLooks, which both
 * fall back to the text look, so a lookup gives a look even for a type that its table lacks.
 */
import type { Type } from '@angular/core';

import type { AppFieldType } from '#shared/forms/field-types';

import type { FieldDirective } from '../field-control';
import type { FieldLook, FieldLooks } from '../field-look';
import { ArrayFieldComponent } from './rows/array-field';
import { GridFieldComponent } from './rows/grid-field';
import { GroupFieldComponent } from './rows/group-field';
import { ChoicesFieldComponent } from './choice/choices-field';
import { OneOfFieldComponent } from './choice/one-of-field';
import { RatingFieldComponent } from './choice/rating-field';
import { SelectFieldComponent } from './choice/select-field';
import { SuggestFieldComponent } from './choice/suggest-field';
import { SwitchFieldComponent } from './choice/switch-field';
import { CodeFieldComponent } from './text/code-field';
import { LongTextFieldComponent } from './text/long-text-field';
import { RecordFieldComponent } from './text/record-field';
import { TagsFieldComponent } from './text/tags-field';
import { TextFieldComponent } from './text/text-field';
import { ColorFieldComponent } from './measure/color-field';
import { NumberFieldComponent } from './measure/number-field';
import { RangeFieldComponent } from './measure/range-field';
import { TimeFieldComponent } from './measure/time-field';
import { TextActionRuntimeFieldComponent } from './action/text-action-field';
import { ApiRuntimeFieldComponent } from './api/api-field';
import { DiagramRuntimeFieldComponent } from './diagram/diagram-field';
import { CatalogFieldComponent } from './catalog-field';
import { DisplayBlockComponent } from './display-block';
import { FileFieldComponent } from './file-field';

/**
 * For components with one main control, which a single label can name.
 */
const labelled = (component: Type<FieldDirective>): FieldLook => ({ component, frame: 'label' });
/**
 * For components made of several controls, such as the parts of an address or a set of radio
 * buttons, which share one name as a group.
 */
const grouped = (component: Type<FieldDirective>): FieldLook => ({ component, frame: 'group' });

/**
 * The shared looks are made once and reused in both tables, so a change here reaches every type
 * that names them. The text look is also the fallback of both lookups.
 */
const TEXT = labelled(TextFieldComponent);
const NUMBER = labelled(NumberFieldComponent);
const TIME = labelled(TimeFieldComponent);
/**
 * These types take no answer, so they get no frame.
 */
const DISPLAY: FieldLook = { component: DisplayBlockComponent, frame: 'none' };

/**
 * Being a full Record, this table fails to compile when a type is added to AppFieldType without a
 * look here. Frames can differ for one component: a checkbox writes its own name beside the box,
 * while a toggle shows only Enabled or Disabled there and so needs the label of the frame.
 */
const LOOKS: Readonly<Record<AppFieldType, FieldLook>> = {
  text: TEXT,
  email: TEXT,
  password: TEXT,
  tel: TEXT,
  url: TEXT,
  pin: TEXT,
  signature: TEXT,
  hidden: TEXT,
  textarea: labelled(LongTextFieldComponent),
  json: labelled(LongTextFieldComponent),
  code: labelled(CodeFieldComponent),
  tags: labelled(TagsFieldComponent),
  name: grouped(RecordFieldComponent),
  address: grouped(RecordFieldComponent),
  'key-value': grouped(RecordFieldComponent),

  number: NUMBER,
  decimal: NUMBER,
  currency: NUMBER,
  percentage: NUMBER,
  year: NUMBER,
  range: labelled(RangeFieldComponent),
  color: labelled(ColorFieldComponent),

  date: TIME,
  time: TIME,
  'datetime-local': TIME,
  month: TIME,
  week: TIME,
  'date-range': grouped(RecordFieldComponent),
  'time-range': grouped(RecordFieldComponent),

  checkbox: { component: SwitchFieldComponent, frame: 'own-name' },
  toggle: labelled(SwitchFieldComponent),
  rating: grouped(RatingFieldComponent),
  radio: grouped(OneOfFieldComponent),
  'button-group': grouped(OneOfFieldComponent),
  'checkbox-group': grouped(ChoicesFieldComponent),
  multiselect: grouped(ChoicesFieldComponent),
  select: labelled(SelectFieldComponent),
  'searchable-select': labelled(SuggestFieldComponent),
  autocomplete: labelled(SuggestFieldComponent),

  file: labelled(FileFieldComponent),
  image: labelled(FileFieldComponent),
  group: grouped(GroupFieldComponent),
  array: { component: ArrayFieldComponent, frame: 'own-name' },
  'editable-grid': { component: GridFieldComponent, frame: 'own-name' },

  catalog: grouped(CatalogFieldComponent),
  diagram: labelled(DiagramRuntimeFieldComponent),
  api: { component: ApiRuntimeFieldComponent, frame: 'own-name' },
  'text-with-button': labelled(TextActionRuntimeFieldComponent),

  heading: DISPLAY,
  paragraph: DISPLAY,
  notice: DISPLAY,
  divider: DISPLAY,
  spacer: DISPLAY,
};

/** Inside rows and groups, where room is scarce. All other types are a text there. */
const MEMBER_LOOKS: Partial<Record<AppFieldType, FieldLook>> = {
  textarea: LOOKS.textarea,
  code: LOOKS.textarea,
  select: LOOKS.select,
  'searchable-select': LOOKS.select,
  autocomplete: LOOKS.select,
  radio: LOOKS.radio,
  checkbox: LOOKS.checkbox,
  toggle: LOOKS.toggle,
  number: NUMBER,
  decimal: NUMBER,
  currency: NUMBER,
  percentage: NUMBER,
  range: NUMBER,
  rating: NUMBER,
  year: NUMBER,
  date: TIME,
  time: TIME,
  'datetime-local': TIME,
  month: TIME,
  week: TIME,
  color: LOOKS.color,
  // A text would replace their lists and records.
  tags: LOOKS.tags,
  multiselect: LOOKS.multiselect,
  'checkbox-group': LOOKS['checkbox-group'],
  'date-range': LOOKS['date-range'],
  'time-range': LOOKS['time-range'],
  name: LOOKS.name,
  address: LOOKS.address,
  'key-value': LOOKS['key-value'],
  group: LOOKS.group,
  array: LOOKS['editable-grid'],
  'editable-grid': LOOKS['editable-grid'],
};

/**
 * The lookups take the type as it comes from the form. They differ for the same type: a rating on
 * its own is drawn as stars, but as a number inside a row.
 */
export const fieldLooks: FieldLooks = {
  // A type of another version is a text.
  field: (type) => (Object.hasOwn(LOOKS, type) ? LOOKS[type as AppFieldType] : TEXT),
  // The table is partial on purpose, so a missing entry is an ordinary case: email, file and
  // diagram all come out as a text here. An array becomes the editable grid, and a searchable
  // select a plain select.
  member: (type) => MEMBER_LOOKS[type] ?? TEXT,
};
