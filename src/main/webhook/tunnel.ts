import { standIn } from '../standin';

export const { stopTunnel } = standIn('The public tunnel', () => ({
  stopTunnel(): void {},
}));
