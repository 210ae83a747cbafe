import * as channels from '#shared/channels/knowledge';

import { routesFor } from '../handle';

export const knowledgeRoutes = routesFor(channels, {});
