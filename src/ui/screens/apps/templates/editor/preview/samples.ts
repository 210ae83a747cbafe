/** Somebody who might have filled in the form. */
export interface SamplePersona {
  readonly id: string;
  /**
   * Fills both `customerName` and `clientName`, over any such key in `data`.
   */
  readonly name: string;
  readonly company: string;
  /** By the path of their binding. */
  readonly data: Readonly<Record<string, string>>;
}

/**
 * The look of a preview page. `fontFamily` is a whole CSS font list that ends in a generic family.
 */
export interface DesignTheme {
  readonly id: string;
  readonly name: string;
  readonly accentColor: string;
  readonly fontFamily: string;
}

/**
 * Keys stay flat: `cr.number` becomes the single key `input.params.cr.number`, not an object
 * within an object. Bindings are looked up by that whole text.
 */
const params = (values: Readonly<Record<string, string>>) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [`input.params.${key}`, value]));

/**
 * Stands outside the list so that `personaOf` has a fallback that cannot be undefined.
 */
const FIRST_PERSONA: SamplePersona = {
  id: 'persona-1',
  name: 'Layla Haddad',
  company: 'Cedar & Stone Trading',
  data: params({
    'document.title': 'Supply Agreement',
    'cr.number': 'CR-2026-014',
    'cr.title': 'Office furniture for two floors',
    invoiceDate: '2026-03-02',
    invoiceNumber: 'INV-1042',
    amount: '8450.00 SAR',
    totalAmount: '9717.50 SAR',
    email: 'layla@cedar-stone.example',
  }),
};

/**
 * The third persona leaves out the document title, the reference and the amounts on purpose of its
 * data alone: `sampleValues` then supplies those from its fallbacks, such as "Document Title".
 */
export const personas: readonly SamplePersona[] = [
  FIRST_PERSONA,
  {
    id: 'persona-2',
    name: 'Jonas Lindqvist',
    company: 'Norrvik Boats',
    data: params({
      'document.title': 'Inspection Report',
      'cr.number': 'CR-2026-207',
      'cr.title': 'Yearly inspection of the harbour crane, with all repairs',
      invoiceDate: '2026-04-18',
      invoiceNumber: 'INV-88',
      amount: '980.00 EUR',
      totalAmount: '1225.00 EUR',
      email: 'jonas@norrvik.example',
    }),
  },
  {
    id: 'persona-3',
    name: 'Mei Okafor',
    company: 'Lantern Studio',
    data: params({
      invoiceDate: '2026-05-30',
      invoiceNumber: 'INV-2026-0003',
      email: 'mei@lantern.example',
    }),
  },
];

/**
 * The fallback of `themeOf`, and the first entry of the list below.
 */
const MODERN: DesignTheme = {
  id: 'modern',
  name: 'Modern',
  accentColor: '#0891b2',
  fontFamily: 'Inter, "Segoe UI", Arial, sans-serif',
};

export const themes: readonly DesignTheme[] = [
  MODERN,
  {
    id: 'classic',
    name: 'Classic',
    accentColor: '#1e3a5f',
    fontFamily: 'Georgia, "Times New Roman", serif',
  },
  {
    id: 'warm',
    name: 'Warm',
    accentColor: '#c2410c',
    fontFamily: '"Trebuchet MS", Verdana, sans-serif',
  },
];

/**
 * An id that no persona has gives the first persona, so callers need no check for undefined.
 */
export const personaOf = (id: string): SamplePersona =>
  personas.find((persona) => persona.id === id) ?? FIRST_PERSONA;

/**
 * Falls back in the same way, to the modern theme.
 */
export const themeOf = (id: string): DesignTheme =>
  themes.find((theme) => theme.id === id) ?? MODERN;
