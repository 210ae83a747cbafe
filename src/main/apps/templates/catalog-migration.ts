/*
 * Moves the rows of the `catalogs` table into templates and rewrites the stored JSON that points
 * at them. Each row is installed through templateCollectionService and noted in a map, under its
 * id and under its name, with what is to stand in its place. Only when that map is complete are
 * the JSON columns searched, since a form may name any of the catalogs. rewriteCatalogSources
 * knows nothing of the database: it walks one JSON text and gets each replacement from a callback.
 */
import { type CatalogItem, normalizeCatalogItem } from '#shared/forms/catalog/catalog-item';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { getRawDb, withTransaction } from '../../database/client';
import { templateCollectionService } from './template-collection-service';

const log = createLogger('catalog-migration');

/** Where a field finds the items of its catalog from now on. */
type Replacement =
  | { readonly type: 'templates'; readonly collection: string }
  | { readonly type: 'inline'; readonly items: readonly CatalogItem[] };

interface MigrationResult {
  readonly catalogs: number;
  readonly templates: number;
  /** How many sources in stored forms and workflows named a catalog. */
  readonly fieldsRewritten: number;
}

/** The stored JSON that may name catalogs. */
const COLUMNS = [
  ['app_definitions', 'form_json'],
  ['app_definitions', 'template_json'],
  ['app_form_definitions', 'fields_json'],
  ['app_form_definitions', 'layout_json'],
  ['workflow_definitions', 'json_content'],
] as const;

/**
 * Catalogs were once records of their own. Each becomes a collection of templates, or goes into the
 * fields that offer it when some of its items have nothing that a template could hold. The old table
 * goes in the same transaction, so that this happens once.
 */
export function migrateCatalogsToTemplates(): MigrationResult {
  const db = getRawDb();
  const [table] = db
    .prepare("SELECT name FROM sqlite_master WHERE type = 'table' AND name = 'catalogs'")
    .all();
  // Without the table there is nothing to move, so a second call ends here with zeros and opens no
  // transaction.
  if (!table) return { catalogs: 0, templates: 0, fieldsRewritten: 0 };

  const result = withTransaction(() => {
    const rows = db.prepare('SELECT id, name, items FROM catalogs').all();
    const replacements = new Map<string, Replacement>();
    let templates = 0;
    for (const row of rows) {
      const [id, name] = [plainText(row['id']), plainText(row['name'])];
      const items = parseItems(row['items']);
      // An item with an absent or empty body drops out, so a shorter list tells below that
      // templates alone cannot stand for this catalog. Of two items with one body, one becomes a
      // template and the field still gets both inline.
      const designs = items.filter(({ body }) => body);
      templates += templateCollectionService.install(name, designs, `tpl-${id}`);
      const replacement: Replacement =
        designs.length === items.length
          ? { type: 'templates', collection: name }
          : { type: 'inline', items };
      // A source may know its catalog by id or by name alone. Of two catalogs with the same name,
      // the later one holds the name key, while the ids keep both apart.
      replacements.set(idKey(id), replacement);
      replacements.set(nameKey(name), replacement);
    }

    let fieldsRewritten = 0;
    for (const [table, column] of COLUMNS) {
      const update = db.prepare(`UPDATE ${table} SET ${column} = ? WHERE id = ?`);
      // The search for the quoted word is only a first sieve. It also finds rows where no source
      // names a catalog, and those come back with `changed` at 0 and are not written.
      const stored = db
        .prepare(
          `SELECT id, ${column} AS json FROM ${table} WHERE instr(${column}, '"catalog"') > 0`,
        )
        .all();
      for (const row of stored) {
        const { json, changed } = rewriteCatalogSources(plainText(row['json']), (source) =>
          replacementOf(source, replacements),
        );
        if (changed > 0) update.run(json, plainText(row['id']));
        fieldsRewritten += changed;
      }
    }
    db.exec('DROP TABLE catalogs');
    return { catalogs: rows.length, templates, fieldsRewritten };
  });

  // This runs after the transaction has returned, so a move that failed leaves no audit record. An
  // empty table is dropped without one.
  if (result.catalogs > 0) {
    recordAudit({ action: 'Catalogs Moved To Templates', newValue: result });
    log.info('Catalogs moved to template collections', { ...result });
  }
  return result;
}

/**
 * The prefixes keep an id and a name with the same letters from meeting in the one map.
 */
const idKey = (id: string): string => `id ${id}`;
const nameKey = (name: string): string => `name ${name.trim().toLowerCase()}`;

function parseItems(json: unknown): CatalogItem[] {
  const items = parseJson(plainText(json));
  // A list that cannot be read counts as empty. Its catalog then has as many designs as items,
  // namely 0, and becomes a collection by name.
  if (!Array.isArray(items)) return [];
  return items.map((item: unknown, index) => normalizeCatalogItem(item, undefined, index));
}

/**
 * Looks by id, then by name. An unknown catalog becomes a collection of its old name, or an empty
 * inline list if it has none, so no source is left as it was.
 */
function replacementOf(
  { catalogId, catalogName }: LegacySource,
  replacements: ReadonlyMap<string, Replacement>,
): Replacement {
  const name = plainText(catalogName);
  return (
    replacements.get(idKey(plainText(catalogId))) ??
    replacements.get(nameKey(name)) ??
    (name.trim() ? { type: 'templates', collection: name } : { type: 'inline', items: [] })
  );
}

interface LegacySource {
  readonly catalogId?: unknown;
  readonly catalogName?: unknown;
}

const MAX_DEPTH = 40;

/** Replaces the sources that name a catalog within a JSON text. Any other text stays as it is. */
export function rewriteCatalogSources(
  json: string,
  replacementFor: (source: LegacySource) => Replacement | undefined,
): { readonly json: string; readonly changed: number } {
  let changed = 0;
  const rewritten = rewrite(parseJson(json), 0);
  return changed > 0 ? { json: JSON.stringify(rewritten), changed } : { json, changed };

  function rewrite(value: unknown, depth: number): unknown {
    // Arrays and objects both add a level. What lies deeper than 40 is returned unsearched, which
    // bounds the recursion.
    if (depth > MAX_DEPTH) return value;
    if (Array.isArray(value)) return value.map((item) => rewrite(item, depth + 1));
    if (!isRecord(value)) return value;
    // A form field has the type `catalog` too. Without either key it is walked like any record,
    // which leads to the source inside it.
    if (value.type === 'catalog' && ('catalogId' in value || 'catalogName' in value)) {
      const replacement = replacementFor(value);
      if (replacement) {
        changed++;
        // Other members, such as `mode`, stay. The replacement is spread last so that its `type`
        // wins over `catalog`.
        const { catalogId: _id, catalogName: _name, ...rest } = value;
        return { ...rest, ...replacement };
      }
    }
    return Object.fromEntries(
      Object.entries(value).map(([key, member]) => [key, rewrite(member, depth + 1)]),
    );
  }
}
