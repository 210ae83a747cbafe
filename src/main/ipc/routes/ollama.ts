import * as channels from '#shared/channels/ollama';

import { routesFor } from '../handle';

export const ollamaRoutes = routesFor(channels, {});
