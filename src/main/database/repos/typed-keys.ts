import {
  changeSecretValues,
  isEntered,
  isTypedSecret,
  type RequestParts,
} from '#shared/connectors/secret-values';
import type { ExtraHeader } from '#shared/records/provider';
import { isSealed } from '#shared/redaction/sealed';

import { openText, sealText } from './sealed-text';

/** Keys that people type in as headers and parameters. Those from before they were sealed are plain. */

const seal = (value: string): string =>
  isEntered(value) && !isSealed(value) ? sealText(value) : value;

export const sealKeys = (parts: RequestParts): RequestParts => changeSecretValues(parts, seal);

export const openKeys = (parts: RequestParts, owner: string): RequestParts =>
  // What counts as a secret may change: one that was sealed is opened all the same.
  changeSecretValues(parts, (value) => openText(value, owner) ?? '', true);

export const sealHeaders = (headers: readonly ExtraHeader[]): ExtraHeader[] =>
  headers.map((header) =>
    header.value && isTypedSecret(header) ? { ...header, value: seal(header.value) } : header,
  );
