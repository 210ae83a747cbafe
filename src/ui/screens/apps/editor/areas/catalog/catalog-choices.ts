/*
 * Supplies what the selects of the catalog settings offer. The constants are fixed choices, while
 * the three builder functions turn a list loaded from this computer plus the stored choice into
 * select options. A stored choice that the list does not contain is still offered, so opening the
 * settings never makes it vanish from its select. The functions keep no state and change nothing,
 * so callers can run them again whenever the list or the choice changes.
 */
import type { CatalogConfig, CatalogSource } from '#shared/forms/catalog/catalog-config';
import {
  sameCollection,
  type TemplateCollection,
} from '#shared/forms/catalog/template-collections';
import type { ConnectorSummary, ToolDescription } from '#shared/records/connector';
import { counted } from '#shared/text/counted';

import type { SelectOption } from '../../../../../kit/select/select-option';

/**
 * Ties each value to the type of the setting it is stored in, so a misspelt value does not
 * compile. A value that is left out is not reported: a new source type has to be added to its list
 * by hand.
 */
type Options<Value> = readonly { readonly value: Value; readonly label: string }[];

export const SOURCE_TYPES: Options<CatalogSource['type']> = [
  { value: 'templates', label: 'A template collection — designs managed under Templates' },
  { value: 'inline', label: 'Items defined here' },
  { value: 'connector', label: 'From a connector — database, API or MCP' },
  { value: 'url', label: 'Fetched from a URL' },
];
export const MODES: Options<CatalogSource['mode']> = [
  { value: 'client', label: 'In the app — fetch once, then search and page here' },
  { value: 'server', label: 'By the endpoint — send page, search and sort as parameters' },
];
export const LAYOUTS: Options<CatalogConfig['layout']> = [
  { value: 'grid', label: 'Grid of cards' },
  { value: 'list', label: 'Single-column list' },
];
/**
 * The values are numbers, as the setting is: '3' as text would not compile.
 */
export const COLUMNS: Options<CatalogConfig['columns']> = [
  { value: 2, label: '2 per row' },
  { value: 3, label: '3 per row' },
  { value: 4, label: '4 per row' },
];
export const PREVIEW_MODES: Options<CatalogConfig['preview']['mode']> = [
  { value: 'html', label: 'Rendered HTML — live, filled with the form values' },
  { value: 'markdown', label: 'Rendered Markdown' },
  { value: 'text', label: 'Plain text' },
  { value: 'image', label: "The item's image" },
  { value: 'none', label: 'No preview' },
];
/**
 * Without an annotation, `as const` keeps the values from widening to string, so they still fit
 * the body format of an item.
 */
export const BODY_FORMATS = [
  { value: 'html' as const, label: 'HTML' },
  { value: 'markdown' as const, label: 'Markdown' },
  { value: 'text' as const, label: 'Text' },
];

/** Where an endpoint expects what it is asked for. */
export const QUERY_KEYS = [
  { key: 'page', label: 'Page parameter' },
  { key: 'pageSize', label: 'Page size parameter' },
  { key: 'search', label: 'Search parameter' },
  { key: 'category', label: 'Category parameter' },
  { key: 'sort', label: 'Sort parameter' },
];
/** Where a record holds the parts of a card. */
export const MAPPED_PARTS = [
  { key: 'id', label: 'Id' },
  { key: 'title', label: 'Title' },
  { key: 'description', label: 'Description' },
  { key: 'category', label: 'Category' },
  { key: 'image', label: 'Image' },
  { key: 'price', label: 'Price' },
];

/** Lists that are not loaded yet are `undefined`: nothing is missing from them. */
type Listed<Item> = readonly Item[] | undefined;

/** A collection that this computer lacks stays chosen: the app still works where it exists. */
export function collectionOptions(
  listed: Listed<TemplateCollection>,
  chosen = '',
): readonly SelectOption<string>[] {
  // While the list is undefined, `some` gives undefined and a chosen name counts as not known. It
  // is then offered without a hint, as only a loaded list, even an empty one, can show that it is
  // absent.
  const isKnown = !chosen || listed?.some(({ name }) => sameCollection(name, chosen));
  return [
    { value: '', label: 'Select a collection…' },
    ...(isKnown ? [] : [missing(chosen, listed && 'No templates in it on this computer')]),
    ...(listed ?? []).map(({ name, count }) => ({
      value: name,
      label: name,
      hint: counted(count, 'template'),
      hintTone: 'muted' as const,
    })),
  ];
}

export function connectorOptions(
  listed: Listed<ConnectorSummary>,
  { connectorId = '', connectorName }: CatalogSource,
): readonly SelectOption<string>[] {
  // Ids decide whether a connector is here, not names. Chosen 'c1' with only 'c2' listed gives the
  // prompt, the absent 'c1', then 'c2'.
  const isKnown = !connectorId || listed?.some(({ id }) => id === connectorId);
  const absent = missing(connectorId, listed && 'Not installed on this computer');
  // The absent connector goes by its stored name, since its id would tell a person little. The id
  // is the fallback.
  return [
    { value: '', label: 'Select a connector…' },
    ...(isKnown ? [] : [{ ...absent, label: connectorName ?? connectorId }]),
    ...(listed ?? []).map(({ id, name, source }) => ({
      value: id,
      label: name,
      hint: source === 'database' ? 'Database' : source.toUpperCase(),
      hintTone: 'muted' as const,
    })),
  ];
}

export function toolOptions(
  listed: Listed<ToolDescription>,
  chosen = '',
): readonly SelectOption<string>[] {
  // Unlike the other two lists, this one has no prompt of its own: with nothing chosen and nothing
  // listed it is empty.
  const isKnown = !chosen || listed?.some(({ name }) => name === chosen);
  return [
    ...(isKnown ? [] : [missing(chosen, listed && 'Not offered now')]),
    ...(listed ?? []).map(({ name }) => ({ value: name, label: name })),
  ];
}

/**
 * Leaves the hint out altogether when there is none, as spreading undefined adds no key.
 */
const missing = (value: string, hint: string | undefined): SelectOption<string> => ({
  value,
  label: value,
  ...(hint && { hint }),
});
