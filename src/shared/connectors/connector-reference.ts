export const normalizeConnectorReference = (reference: string): string =>
  reference.trim().toLocaleLowerCase();

/**
 * The connector that a stored definition means, by its id or by a name that only one has. A
 * reference that means none is given back; an empty one is null.
 */
export function resolveInstalledConnectorId(
  reference: string | null | undefined,
  installed: readonly { readonly id: string; readonly name: string }[],
): string | null {
  const written = reference?.trim();
  if (!written) return null;
  if (installed.some(({ id }) => id === written)) return written;
  const name = normalizeConnectorReference(written);
  const [match, ...others] = installed.filter(
    (connector) => normalizeConnectorReference(connector.name) === name,
  );
  return match && others.length === 0 ? match.id : written;
}
