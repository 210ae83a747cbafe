import * as channels from '#shared/channels/assistant';

import { capturePrimaryScreen } from '../../assistant/screen-capture';
import { routesFor } from '../handle';

export const assistantRoutes = routesFor(channels, {
  captureScreen: capturePrimaryScreen,
});
