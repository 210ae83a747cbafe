import { normalizeField } from '#shared/forms/drafts/draft-fields';
import { normalizePages, uniqueSections } from '#shared/forms/drafts/draft-layout';
import { type DraftNames, resolver } from '#shared/forms/drafts/draft-names';
import { normalizeCalculations, normalizeLogicRules } from '#shared/forms/drafts/draft-rules';
import {
  listOf,
  namesBeside,
  textOrNothing,
  uniqueTexts,
  wordsOf,
} from '#shared/forms/drafts/draft-values';
import { RUN_KEYS, normalizeFieldKey } from '#shared/forms/drafts/field-key';
import type { FormSection } from '#shared/forms/layout';
import { ENTERPRISE_FORM_SCHEMA_VERSION } from '#shared/forms/limits';
import type { CurrentFormLayout } from '#shared/forms/migrate';
import { oneOf } from '#shared/one-of';
import type { AppFormDefinition, AppFormField } from '#shared/records/app';
import { type JsonRecord, recordOf } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

const SPACINGS = ['compact', 'comfortable', 'spacious'] as const;
const LABEL_PLACEMENTS = ['top', 'left'] as const;

/** A form as a model wrote it, made clean. */
export interface DraftedForm {
  readonly form: AppFormDefinition;
  /** The keys that fields have now, by the keys that the draft gave them. Only those that differ. */
  readonly renamedKeys: ReadonlyMap<string, string>;
}

/** Names of a form that a draft changes. Steps and rules know them, so they stay as they are. */
export interface KnownNames {
  readonly keys: readonly string[];
  readonly sections: readonly string[];
  readonly pages: readonly string[];
}

const NO_NAMES: KnownNames = { keys: [], sections: [], pages: [] };

/** A field of the draft, with the names that it has from now on. */
interface NamedField {
  readonly given: JsonRecord;
  readonly id: string;
  readonly key: string;
  readonly label: string;
}

/** The form alone, for a draft that nothing else refers to. `newId` is for one that has no id. */
export const normalizeForm = (draft: unknown, newId: string): AppFormDefinition =>
  draftForm(draft, newId).form;

/**
 * Makes a form of whatever a model wrote. Fields, sections and pages get new names where they need
 * some, and everything in the form that refers to them follows. Nothing is refused here.
 */
export function draftForm(draft: unknown, newId: string, known = NO_NAMES): DraftedForm {
  const given = recordOf(draft);
  const { layout: givenLayout, createdAt, updatedAt } = given;
  const layout = recordOf(givenLayout);
  const fields = nameFields(listOf(given.fields), known.keys);
  const sections = uniqueSections(layout.sections, known.sections);
  const pages = normalizePages(layout.pages, known.pages);
  const names: DraftNames = {
    field: resolver(
      fields.map(({ given: { id: givenId, key: givenKey }, id, key, label }) => ({
        id,
        names: [givenId, id, givenKey, key, label],
      })),
    ),
    section: resolver(partNames(sections, layout.sections)),
    page: resolver(partNames(pages, layout.pages)),
  };

  const mode = oneOf(layout.mode, ['stepper'], 'default');
  const steps =
    mode === 'stepper' && fields.length > 0 && sections.length === 0 ? [DETAILS] : sections;
  const now = new Date().toISOString();
  return {
    form: {
      id: textOrNothing(given.id) || newId,
      name: wordsOf(given.name, 'Generated Form'),
      description: wordsOf(given.description),
      enabled: true,
      fields: fields.map((field) => placed(field, names, { mode, sections: steps, pages })),
      layout: {
        schemaVersion: ENTERPRISE_FORM_SCHEMA_VERSION,
        mode,
        orientation: oneOf(layout.orientation, ['vertical'], 'horizontal'),
        accentColor: textOrNothing(layout.accentColor) ?? null,
        sections: steps.map((section) => ({
          ...section,
          page: section.page ? names.page(section.page) : null,
        })),
        pages,
        rules: normalizeLogicRules(layout.rules, names),
        calculations: normalizeCalculations(layout.calculations, names.field),
        spacing: oneOf(layout.spacing, SPACINGS, 'comfortable'),
        labelPlacement: oneOf(layout.labelPlacement, LABEL_PLACEMENTS, 'top'),
        showProgress: layout.showProgress !== false,
        allowDraft: layout.allowDraft === true,
        submitLabel: textOrNothing(layout.submitLabel)?.trim().slice(0, 80) || undefined,
      },
      createdAt: textOrNothing(createdAt) || now,
      updatedAt: textOrNothing(updatedAt) || now,
    },
    renamedKeys: renamedKeys(fields),
  };
}

/** A form in steps needs one. */
const DETAILS: FormSection = { id: 'secDetails', title: 'Details', description: '' };

function nameFields(drafted: readonly unknown[], knownKeys: readonly string[]): NamedField[] {
  const uniqueKey = namesBeside(knownKeys, new Set([...unsafeVariableKeys, ...RUN_KEYS]));
  const uniqueId = uniqueTexts();
  return drafted.map((entry, index) => {
    const given = recordOf(entry);
    const place = index + 1;
    const label = wordsOf(given.label, `Field ${place}`);
    return {
      given,
      id: uniqueId(wordsOf(given.id) || newFieldId()),
      key: uniqueKey(
        given.key,
        normalizeFieldKey(wordsOf(given.key) || wordsOf(given.label) || `field${place}`),
      ),
      label,
    };
  });
}

const newFieldId = (): string =>
  `field-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;

const partNames = (parts: readonly { readonly id: string }[], drafted: unknown) =>
  parts.map(({ id }, index) => {
    const given = recordOf(listOf(drafted)[index]);
    return { id, names: [given.id, id, given.title] };
  });

/** The field in its section and on its page, as far as the form has them. */
function placed(
  { given, id, key, label }: NamedField,
  names: DraftNames,
  { mode, sections, pages }: Pick<CurrentFormLayout, 'mode' | 'sections' | 'pages'>,
): AppFormField {
  const among = (parts: readonly { readonly id: string }[], name: string): string | null =>
    parts.some((part) => part.id === name) ? name : null;
  const firstStep = mode === 'stepper' ? (sections[0]?.id ?? null) : null;
  return {
    id,
    key,
    label,
    ...normalizeField(given, names.field),
    section: among(sections, names.section(wordsOf(given.section))) ?? firstStep,
    page: among(pages, names.page(wordsOf(given.page))),
  };
}

/** Of two fields with one key in the draft, the first keeps what refers to it. */
function renamedKeys(fields: readonly NamedField[]): ReadonlyMap<string, string> {
  const keys = new Map<string, string>();
  for (const { given, key } of fields) {
    const drafted = wordsOf(given.key);
    if (drafted && !keys.has(drafted)) keys.set(drafted, key);
  }
  return new Map([...keys].filter(([drafted, key]) => drafted !== key));
}
