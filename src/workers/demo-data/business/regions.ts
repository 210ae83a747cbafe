/*
 * Gives each sales region a weight and the cities that belong to it. A sale draws the region by
 * weight first and then one of its cities, so the two always fit together.
 */
import type { Choices } from '../random';

interface Region {
  readonly name: string;
  /**
   * The type demands at least one city, so that drawing from the list can't come up empty.
   */
  readonly cities: readonly [string, ...string[]];
}

/** By how much is sold there. */
export const REGIONS: Choices<Region> = [
  [{ name: 'Riyadh', cities: ['Riyadh', 'Al Kharj', 'Ad Diriyah'] }, 28],
  [{ name: 'Makkah', cities: ['Jeddah', 'Makkah', 'Taif'] }, 26],
  [{ name: 'Eastern Province', cities: ['Dammam', 'Al Khobar', 'Al Ahsa', 'Jubail'] }, 16],
  [{ name: 'Madinah', cities: ['Madinah', 'Yanbu'] }, 7],
  [{ name: 'Asir', cities: ['Abha', 'Khamis Mushait'] }, 6],
  [{ name: 'Qassim', cities: ['Buraidah', 'Unaizah'] }, 5],
  [{ name: 'Jazan', cities: ['Jazan'] }, 4],
  [{ name: 'Tabuk', cities: ['Tabuk', 'NEOM'] }, 3],
  [{ name: 'Hail', cities: ['Hail'] }, 2],
  [{ name: 'Najran', cities: ['Najran'] }, 2],
  [{ name: 'Al-Jouf', cities: ['Sakaka'] }, 2],
  [{ name: 'Northern Borders', cities: ['Arar'] }, 1],
  [{ name: 'Al-Baha', cities: ['Al Baha'] }, 1],
];
