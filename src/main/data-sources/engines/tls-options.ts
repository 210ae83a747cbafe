import type { DatabaseTlsMode } from '#shared/records/data-source';

/** How PostgreSQL and MySQL are reached, or undefined without TLS. */
export const tlsOptions = (
  mode: DatabaseTlsMode | undefined,
): { readonly rejectUnauthorized: boolean } | undefined =>
  mode && mode !== 'disable' ? { rejectUnauthorized: mode === 'verify-full' } : undefined;
