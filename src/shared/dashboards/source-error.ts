/*
 * Builds the errors that tell a user why a widget's source cannot be read and what to do about it.
 * A missing connector and a parameter that still holds a placeholder each have their own function;
 * both name the connector through the same helper and list the open parameters in plain words. An
 * empty list of placeholders is an empty string, which both functions use as the sign that nothing
 * is left to fill in.
 */
import type { WidgetDataSource } from '#shared/dashboards/definition';

type SourceErrorCode =
  | 'DASHBOARD_CONNECTOR_MISSING'
  | 'DASHBOARD_SOURCE_NOT_CONFIGURED'
  | 'DASHBOARD_SOURCE_NOT_ALLOWED';

/** A widget whose source has to be installed or set up first. */
export class DashboardSourceError extends Error {
  /**
   * Set as a field, so that it replaces the name "Error" that instances would otherwise inherit.
   */
  override readonly name = 'DashboardSourceError';

  constructor(
    readonly code: SourceErrorCode,
    message: string,
    readonly connectorName?: string,
  ) {
    super(message);
  }
}

type NamedSource = Partial<Pick<WidgetDataSource, 'connectorId' | 'connectorName' | 'parameters'>>;

/** The connector's name, or its id when that is one that people can read. */
export function connectorDisplayName({ connectorId, connectorName }: NamedSource): string | null {
  // Blank names and ids count as absent, because both are trimmed before the test.
  const id = connectorId?.trim();
  return connectorName?.trim() || (id && !isGeneratedConnectorId(id) ? id : null);
}

/**
 * Matches two capitals with at least nine digits, such as "AB123456789", or the five hex groups of
 * a UUID; "github" is neither and can be shown.
 */
export const isGeneratedConnectorId = (reference: string): boolean =>
  /^(?:[A-Z]{2}\d{9,}|[\dA-Fa-f]{8}(?:-[\dA-Fa-f]{4}){3}-[\dA-Fa-f]{12})$/.test(reference.trim());

/**
 * Each pattern covers the whole value or its start, so "REPLACE_WITH_ID" and "<sheet id>" match,
 * but "REPLACEMENT" does not. None may get the `g` flag, with which `test` would remember its
 * position between calls.
 */
const PLACEHOLDERS = [
  /^REPLACE[_\-\s]*(?:WITH|ME)(?:$|[_\-\s])/i,
  /^CHANGE[_\-\s]*ME$/i,
  /^<[^<>]+>$/,
  /^YOUR[_\-\s].*[_\-\s]HERE$/i,
];

/** Whether a template's author left the value for the user to fill in. */
export const isPlaceholderValue = (value: unknown): boolean =>
  typeof value === 'string' && PLACEHOLDERS.some((pattern) => pattern.test(value.trim()));

const placeholderParameters = (parameters: NamedSource['parameters'] = {}): string[] =>
  Object.keys(parameters).filter((key) => isPlaceholderValue(parameters[key]));

/** "spreadsheetId" is "spreadsheet id". */
const humanizeParameterName = (key: string): string =>
  key
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .trim()
    .toLowerCase();

/**
 * British English puts no comma before the last "and": "a, b and c".
 */
const enumeration = new Intl.ListFormat('en-GB');

export const listWords = (words: readonly string[]): string => enumeration.format(words);

const placeholderNames = ({ parameters }: NamedSource): string =>
  listWords(placeholderParameters(parameters).map(humanizeParameterName));

/** `namesakes` is how many installed connectors have the name that the widget asks for. */
export function missingConnectorError(source: NamedSource, namesakes = 0): DashboardSourceError {
  const code = 'DASHBOARD_CONNECTOR_MISSING';
  const name = connectorDisplayName(source);
  // Without a readable name the message can still quote a generated id, which helps to find the
  // connector.
  if (!name) {
    const id = source.connectorId?.trim();
    return new DashboardSourceError(
      code,
      `This widget's connector${id ? ` (id ${id})` : ''} is not installed on this computer — it was built with a connector that was removed or never installed here. Open Connectors to install it from the Connector Gallery, or choose another connector in this widget's data source.`,
    );
  }
  // This comes before the advice to install, which would not help where several connectors share
  // the name.
  if (namesakes > 1) {
    return new DashboardSourceError(
      code,
      `${namesakes} installed connectors are named ‘${name}’, so this widget cannot tell which one to read. Rename one of them in Connectors, or choose the connector again in this widget's data source.`,
      name,
    );
  }
  // Parameters that are still open are mentioned now, so that the user does not meet them as a
  // second error after installing.
  const unset = placeholderNames(source);
  const rest = unset
    ? `, then set the ${unset} in this widget's data source`
    : ', then refresh this dashboard';
  return new DashboardSourceError(
    code,
    `This widget reads from the ‘${name}’ connector, which is not installed. Install ‘${name}’ from the Connector Gallery${rest}.`,
    name,
  );
}

/** Null when every parameter has a real value. */
export function unconfiguredSourceError(source: NamedSource): DashboardSourceError | null {
  const unset = placeholderNames(source);
  if (!unset) return null;
  const name = connectorDisplayName(source);
  return new DashboardSourceError(
    'DASHBOARD_SOURCE_NOT_CONFIGURED',
    `Set the ${unset} in this widget's data source${name ? ` (the ‘${name}’ connector)` : ''} — it still holds a placeholder, so there is nothing to read yet.`,
    name ?? undefined,
  );
}
