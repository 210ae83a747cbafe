/*
 * Pairs the shared demo team with a speed and a weighted choice of components, and writes the
 * team's own table. The sprint, task and activity data loops over these developers, so names there
 * match the names in the team table.
 */
import type { DatabaseSync } from 'node:sqlite';

import { DEMO_TEAM } from '#shared/demo-data/demo-team';

import { insertInto } from '../insert-into';
import type { Choices } from '../random';

/**
 * The tasks look up their titles by component, so a new one needs titles too.
 */
export type Component = 'API' | 'Web' | 'Mobile' | 'Infra' | 'Data';

interface WorkingStyle {
  /** Scales how long the member's tasks take, and how much the member commits. */
  readonly speed: number;
  readonly components: Choices<Component>;
}

/**
 * Taken by position: reordering the shared team would hand one member's working style to another.
 */
const [backend, frontend, fullStack] = DEMO_TEAM;

/** In the order of the team. */
export const DEVELOPERS: readonly (WorkingStyle & { readonly name: string })[] = [
  {
    name: backend.name,
    speed: 1,
    components: [
      ['API', 5],
      ['Infra', 2],
      ['Data', 3],
    ],
  },
  {
    name: frontend.name,
    speed: 1.12,
    components: [
      ['Web', 6],
      ['Mobile', 3],
      ['API', 1],
    ],
  },
  {
    name: fullStack.name,
    speed: 0.9,
    components: [
      ['API', 3],
      ['Web', 3],
      ['Mobile', 2],
      ['Infra', 1],
      ['Data', 1],
    ],
  },
];

export function seedTeam(db: DatabaseSync): void {
  const insert = insertInto(db, 'team_members');
  for (const { name, role, email, color, capacityHours, joinedOn } of DEMO_TEAM) {
    insert({ name, role, email, color, capacity_hours: capacityHours, joined_on: joinedOn });
  }
}
