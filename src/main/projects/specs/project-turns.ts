import { createTurns } from '../../core/turns';

/**
 * Changes to the files and records of one project's specs happen one after the other. Work that has
 * its turn must not ask for another one.
 */
export const inProjectTurn = createTurns();
