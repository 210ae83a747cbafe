/*
 * Fetches the code of the toasts only when the piece is called.
 */
import type { Piece } from '../piece';

export const toasts: Piece = () =>
  import('./notification-toasts').then((file) => file.NotificationToastsComponent);
