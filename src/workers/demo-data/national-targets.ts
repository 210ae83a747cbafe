/*
 * Writes a fixed list of national targets to its table, one row for each entry. Nothing is drawn
 * or dated, so every run gives the same rows.
 */
import type { DatabaseSync } from 'node:sqlite';

import { insertInto } from './insert-into';

/**
 * Each entry holds pillar, target, measure and goal, in the order in which seedVision2030 unpacks
 * them. Goals are text because some carry units or a plus sign.
 */
const TARGETS = [
  ['Thriving economy', 'Lower unemployment to 7%', 'Unemployment rate (Saudis)', '7%'],
  [
    'Thriving economy',
    'Raise women’s participation in the labour market',
    'Female labour participation',
    '40%',
  ],
  ['Thriving economy', 'Grow the SME contribution to GDP', 'SME share of GDP', '35%'],
  ['Thriving economy', 'Raise non-oil exports', 'Share of non-oil GDP', '50%'],
  [
    'Thriving economy',
    'Grow the Public Investment Fund',
    'PIF assets under management',
    'SAR 7 trillion+',
  ],
  ['Vibrant society', 'Increase home ownership', 'Saudi families owning their home', '70%'],
  ['Vibrant society', 'Grow tourism', 'Annual tourist visits', '150 million'],
  ['Ambitious nation', 'Raise non-oil government revenue', 'Non-oil revenue', 'SAR 1 trillion'],
] as const;

export function seedVision2030(db: DatabaseSync): void {
  const insert = insertInto(db, 'vision2030_targets');
  for (const [pillar, target, measure, goal] of TARGETS) insert({ pillar, target, measure, goal });
}
