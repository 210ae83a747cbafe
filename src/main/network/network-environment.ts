import { standIn } from '../standin';

export const { configureNetworkEnvironment } = standIn('The network environment', () => ({
  /** Takes the system's certificates and proxy, asking for the way to `probeAddress`. */
  async configureNetworkEnvironment(_probeAddress: string): Promise<void> {},
}));
