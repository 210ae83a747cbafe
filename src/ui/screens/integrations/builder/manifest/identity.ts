/*
 * Moves the connector's own details between the manifest and a flat form. Saving writes the
 * trimmed fields, makes an id if there is none yet, and syncs the permissions last, because they
 * depend on the base URL just written.
 */
import { type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { changeManifest, slugOf, syncPermissions } from './manifest-text';

export interface IdentityForm {
  readonly name: string;
  readonly description: string;
  readonly baseUrl: string;
  readonly publisherName: string;
  readonly version: string;
  readonly category: string;
}

export const identityToForm = (manifest: JsonRecord): IdentityForm => ({
  name: plainText(manifest['name']),
  description: plainText(manifest['description']),
  baseUrl: plainText(manifest['baseUrl']),
  publisherName: plainText(recordOf(manifest['publisher'])['name']),
  version: plainText(manifest['version']),
  category: plainText(manifest['category']),
});

export const applyIdentityForm = (text: string, form: IdentityForm): string =>
  changeManifest(text, (manifest) => {
    for (const key of ['name', 'description', 'category', 'version', 'baseUrl'] as const) {
      manifest[key] = form[key].trim();
    }
    const publisherName = form.publisherName.trim();
    // Only the name is replaced; other publisher fields, such as a url, stay.
    manifest['publisher'] = { ...recordOf(manifest['publisher']), name: publisherName };
    // An id once set survives a change of name. If none can be made yet, the old value is put
    // back.
    if (!plainText(manifest['id']).trim()) {
      manifest['id'] = connectorIdOf(publisherName, form.name) || manifest['id'];
    }
    syncPermissions(manifest);
  });

/** Empty until both names have something that an id can be made of. */
function connectorIdOf(publisher: string, name: string): string {
  const names = [slugOf(publisher), slugOf(name)];
  // "Acme Inc." and "Über Shop" give "com.acme-inc.uber-shop". The cut at 120 can end on a dot or
  // a dash, which the last replace removes.
  return names.every(Boolean) ? ['com', ...names].join('.').slice(0, 120).replace(/\W$/, '') : '';
}
