/*
 * Defers loading the banner's code until the piece is called.
 */
import type { Piece } from '../piece';

export const offlineBanner: Piece = () =>
  import('./offline-banner').then((file) => file.OfflineBannerComponent);
