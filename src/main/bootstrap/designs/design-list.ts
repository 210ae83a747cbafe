import type { CatalogItem } from '#shared/forms/catalog/catalog-item';

import { thumb } from './wireframe';

type ShownFacts = 'title' | 'category' | 'badge' | 'popularity' | 'tags' | 'description';

/** A design as people see it before they choose. */
export interface Design<Id extends string> extends Pick<CatalogItem, ShownFacts> {
  readonly id: Id;
  /** Of its small picture. */
  readonly shapes: readonly string[];
}

export const offerDesigns = <Id extends string>(
  designs: readonly Design<Id>[],
  bodies: Readonly<Record<Id, string>>,
): CatalogItem[] =>
  designs.map(({ shapes, ...facts }) => ({
    ...facts,
    image: thumb(...shapes),
    bodyFormat: 'html',
    body: bodies[facts.id],
  }));
