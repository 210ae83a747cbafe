/*
 * Checks chosen files against the rules of their fields and the limits of a run, and turns a file
 * into the attachment that is sent. The checks need nothing but name, type and size, so they can
 * run before any content is loaded. Reading happens in the conversion alone, which holds the whole
 * file in memory as base64.
 */
import { attachmentKindOf, fallbackMimeType } from '#shared/attachment-kind';
import type { FormValidationError } from '#shared/forms/evaluation/validate-values';
import { fieldTypeFacts } from '#shared/forms/field-types';
import { numberOf } from '#shared/forms/numbers';
import type { ValidationRule } from '#shared/forms/validation-rule';
import type { AppFormField } from '#shared/records/app';
import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';
import { formatBytes } from '#shared/text/byte-size';
import { plainText } from '#shared/workflow/json-value';

import { stripDataUrlPrefix } from '../../composer/attachments/base64';

/** The chosen files, by the keys of their fields. */
export type ChosenFiles = ReadonlyMap<string, readonly File[]>;

/** Which files break a rule of their field, or are too large for a run. Nothing is read for it. */
export function fileValidationErrors(
  fields: readonly AppFormField[],
  chosen: ChosenFiles,
): FormValidationError[] {
  const errors = fields
    .filter(({ type }) => fieldTypeFacts(type).family === 'files')
    .flatMap((field) => {
      const { id: fieldId, key, label, validation = [] } = field;
      const files = chosen.get(key) ?? [];
      // A rule without `enabled` counts; only an explicit `false` turns it off.
      const broken = validation.filter(
        (rule) => rule.enabled !== false && breaks(files, rule, field),
      );
      const message = `${label} contains files that do not meet the configured restrictions.`;
      // This limit holds even for a field without rules, and each file above it gets its own
      // message.
      const tooLarge = files.filter(({ size }) => size > ATTACHMENT_LIMITS.each);
      return [
        ...broken.map((rule) => rule.message?.trim() || message),
        ...tooLarge.map(({ name, size }) => tooMuch(`"${name}" has`, size, ATTACHMENT_LIMITS.each)),
      ].map((text) => ({ fieldId, key, message: text }));
    });
  // The total belongs to no single field, so it is shown at the last one, in the order of the map,
  // that holds files.
  const largest = [...chosen].findLast(([, files]) => files.length > 0);
  const bytes = [...chosen.values()].flat().reduce((sum, { size }) => sum + size, 0);
  const field = fields.find(({ key }) => key === largest?.[0]);
  // The total is reported only when nothing else is wrong. Three files of 9 MB pass one by one,
  // but their 27 MB exceed the 25 MB for all.
  if (errors.length === 0 && bytes > ATTACHMENT_LIMITS.together && field) {
    const message = tooMuch('All files together have', bytes, ATTACHMENT_LIMITS.together);
    errors.push({ fieldId: field.id, key: field.key, message });
  }
  return errors;
}

const tooMuch = (what: string, bytes: number, most: number): string =>
  `${what} ${formatBytes(bytes)}. A run takes at most ${formatBytes(most)}.`;

function breaks(
  files: readonly File[],
  { type, value }: ValidationRule,
  { accept }: AppFormField,
): boolean {
  // Without a value, a count rule allows one file and a size rule allows zero bytes. Both limits
  // are inclusive. An empty selection breaks no size or type rule.
  switch (type) {
    case 'file-count':
      return files.length > (value == null ? 1 : numberOf(value));
    case 'file-size':
      return files.some(({ size }) => size > (value == null ? 0 : numberOf(value)));
    case 'file-type': {
      const accepted = plainText(value) || accept || '';
      const kinds = accepted.split(',').flatMap((kind) => kind.trim().toLowerCase() || []);
      return kinds.length > 0 && files.some((file) => !kinds.some((kind) => isOfKind(file, kind)));
    }
    default:
      return false;
  }
}

/** A kind is a MIME type, all types of a family such as "image/*", or the end of a name. */
function isOfKind({ name, type }: File, kind: string): boolean {
  if (kind.startsWith('.')) return name.toLowerCase().endsWith(kind);
  return kind.endsWith('/*') ? type.startsWith(kind.slice(0, -1)) : type === kind;
}

/** The file as it goes with a run, under the key of its field. */
export async function fileToAttachment(key: string, file: File): Promise<Attachment> {
  const dataBase64 = stripDataUrlPrefix(await readDataUrl(file));
  return {
    name: `${key}-${file.name}`,
    mimeType: file.type || fallbackMimeType(file.name),
    size: file.size,
    kind: attachmentKindOf(file),
    dataBase64,
  };
}

const readDataUrl = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    // A failed read rejects, and `fileToAttachment` passes that on to its caller.
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(new Error(`Could not read ${file.name}`));
    reader.readAsDataURL(file);
  });
