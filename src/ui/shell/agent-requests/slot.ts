import type { Piece } from '../piece';

/** Approvals and questions of agents that wait for the user, in every window. */
export const agentRequestDock: Piece = () =>
  import('./agent-request-dock').then((file) => file.AgentRequestDockComponent);
