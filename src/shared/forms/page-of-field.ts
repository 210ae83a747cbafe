import type { AppFormField, FormLayout } from '#shared/records/app';

/** The page on which a field stands: its own, else that of its section, else the first. */
export const pageOfField = (
  { page, section }: AppFormField,
  layout: FormLayout | null | undefined,
): string | undefined =>
  page ||
  layout?.sections?.find(({ id }) => id === section)?.page ||
  layout?.pages?.[0]?.id ||
  undefined;
