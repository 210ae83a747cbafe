/*
 * Relays mention lookups to mentionResolverService: the catalog by kinds, and chosen refs to be
 * resolved.
 */
import * as channels from '#shared/channels/mentions';

import { mentionResolverService } from '../../mentions/mention-resolver-service';
import { routesFor } from '../handle';

export const mentionsRoutes = routesFor(channels, {
  catalog: ({ kinds }) => mentionResolverService.catalog(kinds),
  resolve: ({ refs }) => mentionResolverService.resolve(refs),
});
