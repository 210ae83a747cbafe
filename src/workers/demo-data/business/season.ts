import { daysFrom } from '../local-time';

export interface Season {
  readonly name: string;
  /** How many times as much as on a regular day is sold. */
  readonly lift: number;
}

/** First and last day. These move by about eleven days a year. */
const RAMADAN = [
  [new Date(2024, 2, 11), new Date(2024, 3, 9)],
  [new Date(2025, 2, 1), new Date(2025, 2, 29)],
  [new Date(2026, 1, 18), new Date(2026, 2, 19)],
  [new Date(2027, 1, 8), new Date(2027, 2, 9)],
] as const;

const EID_AL_ADHA = [
  new Date(2024, 5, 16),
  new Date(2025, 5, 6),
  new Date(2026, 4, 27),
  new Date(2027, 4, 16),
];

/** The same days of each year, as month and day in one number. The first that fits counts. */
const FIXED: readonly (readonly [from: number, to: number, season: Season])[] = [
  [918, 926, { name: 'National Day', lift: 1.55 }],
  [220, 223, { name: 'Founding Day', lift: 1.3 }],
  [1120, 1130, { name: 'White Friday', lift: 1.7 }],
  [815, 904, { name: 'Back to School', lift: 1.2 }],
  [1001, 1231, { name: 'Riyadh Season', lift: 1.1 }],
  [101, 229, { name: 'Riyadh Season', lift: 1.1 }],
  [701, 831, { name: 'Summer', lift: 0.85 }],
];

/** What sets the pace of sales on a day. */
export function season(day: Date): Season {
  for (const [first, last] of RAMADAN) {
    const since = daysFrom(first, day);
    const after = daysFrom(last, day);
    // Most is bought in the last ten days, for the feast.
    if (since >= 0 && after <= 0) return { name: 'Ramadan', lift: since > 18 ? 1.7 : 1.25 };
    if (after > 0 && after <= 4) return { name: 'Eid al-Fitr', lift: 1.6 };
  }
  for (const feast of EID_AL_ADHA) {
    const since = daysFrom(feast, day);
    if (since >= -5 && since <= 3) return { name: 'Eid al-Adha', lift: 1.4 };
  }
  const date = (day.getMonth() + 1) * 100 + day.getDate();
  const fixed = FIXED.find(([from, to]) => date >= from && date <= to);
  return fixed?.[2] ?? { name: 'Regular', lift: 1 };
}
