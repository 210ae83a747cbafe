/*
 * Defines the shape of a signed connector registry and derives its type from it. The identifying
 * fields come from the schema of a single manifest, so both obey the same rules, and a last step
 * compares the connectors with each other.
 */
import { z } from 'zod';

import { connectorManifestSchema } from '#shared/connectors/manifest/connector-manifest';
import { manifestFieldsSchema } from '#shared/connectors/manifest/manifest-fields';

/**
 * A manifest may lack a signature; unwrapping the optional schema below makes it required for a
 * registry.
 */
const { id, name, publisher, signature } = manifestFieldsSchema.shape;

/** A set of connectors that one publisher signed as a whole. */
export const connectorRegistrySchema = z
  .strictObject({
    registryVersion: z.literal(1),
    id,
    name,
    publisher,
    generatedAt: z.iso.datetime({ offset: true }),
    connectors: z.array(connectorManifestSchema).min(1).max(200),
    signature: signature.unwrap(),
  })
  .superRefine(({ connectors }, faults) => {
    const ids = new Set<string>();
    const releases = new Set<string>();
    for (const [index, connector] of connectors.entries()) {
      const release = `${connector.id}@${connector.version}`;
      const report = (path: PropertyKey[], message: string) =>
        faults.addIssue({ code: 'custom', path: ['connectors', index, ...path], message });
      if (releases.has(release)) report([], `Duplicate connector identity: ${release}.`);
      if (ids.has(connector.id)) {
        report(['id'], `A registry installation may contain only one version of ${connector.id}.`);
      }
      ids.add(connector.id);
      releases.add(release);
    }
  });

export type ConnectorRegistry = z.infer<typeof connectorRegistrySchema>;
