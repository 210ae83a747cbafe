/*
 * Fills the sales table day by day, from the oldest day to today, and derives the monthly targets
 * from what was drawn. The season, yearly growth and the day of the week set the pace of a day,
 * and each drawn sale combines that pace with its own region and sector. While the rows are
 * written, their revenue is also added up in memory by month and region. The targets are made from
 * these sums, so they have to come after the last sale.
 */
import type { DatabaseSync } from 'node:sqlite';

import { calendarDay, calendarMonth } from '#shared/dashboards/date-value';

import { insertInto } from '../insert-into';
import { addDays, startOfDay } from '../local-time';
import { type Choices, type Rng, round2 } from '../random';
import { REGIONS } from './regions';
import { season, type Season } from './season';

const DAYS_BACK = 770;

const SECTORS: Choices<{ readonly name: string; readonly margin: number }> = [
  [{ name: 'E-commerce', margin: 0.28 }, 22],
  [{ name: 'Retail', margin: 0.32 }, 20],
  [{ name: 'Food & Beverage', margin: 0.41 }, 16],
  [{ name: 'Healthcare', margin: 0.36 }, 10],
  [{ name: 'Technology', margin: 0.44 }, 10],
  [{ name: 'Tourism & Hospitality', margin: 0.38 }, 9],
  [{ name: 'Automotive', margin: 0.18 }, 7],
  [{ name: 'Real Estate', margin: 0.52 }, 6],
];

const CHANNELS: Choices<string> = [
  ['Online', 38],
  ['Retail Store', 30],
  ['Marketplace', 18],
  ['B2B', 14],
];

const PAYMENTS: Choices<string> = [
  ['mada', 34],
  ['Apple Pay', 21],
  ['Credit Card', 14],
  ['STC Pay', 10],
  ['Tabby', 9],
  ['Tamara', 7],
  ['Cash on delivery', 5],
];

/** Revenue by month, and in it by region. */
type Totals = Map<string, Map<string, number>>;

/** Two years of sales in all regions, and what each region should sell in a month. */
export function seedSaudiSales(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'saudi_sales');
  const totals: Totals = new Map();
  for (let back = DAYS_BACK; back >= 0; back--) {
    const day = addDays(startOfDay(now), -back);
    const ofDay = season(day);
    // Linear growth of 20 points a year: 1 on the oldest day, 1.2 after 365 days and about 1.42
    // today.
    const growth = 1 + (0.2 * (DAYS_BACK - back)) / 365;
    const isWeekend = day.getDay() === 4 || day.getDay() === 5;
    const pace = growth * (isWeekend ? 1.18 : 1);
    const month = calendarMonth(day);
    const ofMonth = totals.get(month) ?? new Map<string, number>();
    // Storing the map right away lets the sums below go into it directly. Months enter in order of
    // time, which is also the order of the target rows.
    totals.set(month, ofMonth);
    for (let batches = 26 + rng.int(0, 8); batches > 0; batches--) {
      const sale = drawSale(rng, day, ofDay, pace);
      insert(sale);
      ofMonth.set(sale.region, (ofMonth.get(sale.region) ?? 0) + sale.revenue_sar);
    }
  }
  seedTargets(db, rng, now, totals);
}

function drawSale(rng: Rng, day: Date, ofDay: Season, pace: number) {
  const region = rng.weighted(REGIONS);
  const sector = rng.weighted(SECTORS);
  const lift = liftOf(ofDay, region.name, sector.name);
  const channel = rng.weighted(CHANNELS);
  // The normal draw can fall to zero or below, hence the minimum of one order. A draw of 34 with a
  // lift of 1.7 and a pace of 1.42 gives 82 orders.
  const orders = Math.max(1, Math.round(rng.normal(34, 14) * lift * pace));
  const basket = channel === 'B2B' ? rng.float(900, 2600) : rng.float(140, 420);
  const revenue = round2(orders * basket);
  // Goes by the lift of the day, not by the one adjusted for region and sector. Founding Day with
  // exactly 1.3 is no sale, while White Friday with 1.7 is.
  const isSale = ofDay.lift > 1.3;
  const discount = round2(revenue * (isSale ? rng.float(0.08, 0.2) : rng.float(0, 0.06)));
  // What the margin leaves, give or take 5%: revenue of 1,000 at a margin of 0.28 costs between
  // 684 and 756.
  const cost = round2(revenue * (1 - sector.margin) * rng.float(0.95, 1.05));
  return {
    sale_date: calendarDay(day),
    region: region.name,
    city: rng.pick(region.cities),
    sector: sector.name,
    channel,
    payment_method: rng.weighted(PAYMENTS),
    customer_type: rng.chance(0.62) ? 'Returning' : 'New',
    orders,
    units: Math.round(orders * rng.float(1.2, 3.1)),
    revenue_sar: revenue,
    cost_sar: cost,
    vat_sar: round2(revenue * 0.15),
    discount_sar: discount,
    returns_sar: round2(revenue * rng.float(0, 0.035)),
    season: ofDay.name,
  };
}

/**
 * Adjusts the lift of the day for one region and sector. The mountain regions replace the summer
 * lift of 0.85 with 1.35, whereas the sector factors multiply: food in late Ramadan gets 1.7 × 1.3
 * = 2.21.
 */
function liftOf({ name, lift }: Season, region: string, sector: string): number {
  // In summer people travel to the mountains.
  const local = name === 'Summer' && ['Asir', 'Al-Baha'].includes(region) ? 1.35 : lift;
  const isTravelTime = name === 'Riyadh Season' || name.startsWith('Eid');
  if (sector === 'Tourism & Hospitality' && isTravelTime) return local * 1.25;
  if (sector === 'Food & Beverage' && name === 'Ramadan') return local * 1.3;
  return local;
}

function seedTargets(db: DatabaseSync, rng: Rng, now: Date, totals: Totals): void {
  const insert = insertInto(db, 'sales_targets');
  // Day 0 of the next month is the last day of this one. In December the month rolls over into the
  // next year, which still gives 31.
  const daysOfMonth = new Date(now.getFullYear(), now.getMonth() + 1, 0).getDate();
  for (const [month, ofMonth] of totals) {
    // What this month sold so far stands for all of it.
    const scale = month === calendarMonth(now) ? daysOfMonth / now.getDate() : 1;
    for (const [region, total] of ofMonth) {
      // Rounded to whole thousands. On day 10 of a month with 30 days, 120,000 sold so far counts
      // as 360,000, and a factor of 1.05 makes the target 378,000.
      const target = Math.round((total * scale * rng.float(0.92, 1.12)) / 1000) * 1000;
      insert({ month, region, target_sar: target });
    }
  }
}
