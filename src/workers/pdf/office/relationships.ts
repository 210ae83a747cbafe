import { decodeXml } from './xml-text';

export interface Relationship {
  readonly type: string;
  /** The part that it leads to, from the root of the document. */
  readonly path: string;
}

/** What a part of an office document refers to, by the ids that it uses for them. */
export function parseRelationships(xml: string, fromPath: string): Map<string, Relationship> {
  const found = new Map<string, Relationship>();
  for (const [tag] of xml.matchAll(/<Relationship\s[^<>]*>/g)) {
    const id = attribute(tag, 'Id');
    const type = attribute(tag, 'Type');
    const target = attribute(tag, 'Target');
    if (id && type && target) found.set(id, { type, path: resolvePath(fromPath, target) });
  }
  return found;
}

/** Where a part keeps what it refers to. */
export function relationshipsOf(path: string): string {
  const nameStart = path.lastIndexOf('/') + 1;
  return `${path.slice(0, nameStart)}_rels/${path.slice(nameStart)}.rels`;
}

export function attribute(tag: string, name: string): string | undefined {
  const value = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag);
  return value ? decodeXml(value[1] ?? value[2] ?? '') : undefined;
}

/** A target that begins with "/" counts from the root. */
function resolvePath(fromPath: string, target: string): string {
  const folders = target.startsWith('/') ? [] : fromPath.split('/').slice(0, -1);
  for (const segment of target.split('/')) {
    if (segment === '..') folders.pop();
    else if (segment && segment !== '.') folders.push(segment);
  }
  return folders.join('/');
}
