import type { Piece } from '../piece';

/** Writes a new support ticket. It takes a `NewTicketData`. */
export const newTicketDialog: Piece = () =>
  import('../../screens/support/new-ticket/new-ticket-dialog').then(
    (file) => file.NewTicketDialogComponent,
  );
