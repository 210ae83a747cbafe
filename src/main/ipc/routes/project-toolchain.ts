/*
 * Reports on the toolchains and provisions one for the user, passing on whether to remember that
 * choice.
 */
import * as channels from '#shared/channels/project-toolchain';

import { toolchainProvisioningService as toolchains } from '../../toolchains/toolchain-provisioning-service';
import { routesFor } from '../handle';

export const projectToolchainRoutes = routesFor(channels, {
  toolchainStatus: () => toolchains.status(),
  provisionNodeToolchain: ({ tool, remember }) => toolchains.provisionForUser(tool, remember),
});
