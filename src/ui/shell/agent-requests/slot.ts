import { comingPiece } from '../piece';

/** Approvals and questions of agents that wait for the user, in every window. */
export const agentRequestDock = comingPiece;
