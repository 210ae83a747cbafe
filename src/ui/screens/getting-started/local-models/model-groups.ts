/*
 * Turns the flat catalogue into what the list displays, with pure functions that keep no state.
 * `filterModels` narrows the catalogue and puts installed models first, and `groupModels` splits
 * that result by category and cuts each group short. The second relies on the order made by the
 * first. The tabs are made from the whole catalogue instead, so they stay put while the user
 * searches.
 */
import { MODEL_CAPABILITY_SHORT_LABELS } from '#shared/ai/model-capabilities';
import {
  MODEL_CATEGORIES,
  type CompatibilityRating,
  type ModelCategory,
  type OllamaCatalogModel,
} from '#shared/records/local-model';

import type { IconName } from '../../../kit/icon/icons';

// The catalogue as the list shows it: searched, in groups, and each group short at first.

interface CategoryTexts {
  readonly label: string;
  readonly icon: IconName;
  readonly note?: string;
}

/**
 * The record type demands texts for each category, so a new category does not compile until it is
 * described here. The labels are also searched by `filterModels`.
 */
export const CATEGORIES: Readonly<Record<ModelCategory, CategoryTexts>> = {
  general: { label: MODEL_CAPABILITY_SHORT_LABELS.general, icon: 'message' },
  coder: { label: MODEL_CAPABILITY_SHORT_LABELS.coding, icon: 'keyboard' },
  reasoning: { label: MODEL_CAPABILITY_SHORT_LABELS.reasoning, icon: 'puzzle' },
  vision: {
    label: MODEL_CAPABILITY_SHORT_LABELS.vision,
    icon: 'image',
    note: 'Understands and describes images — not speech-to-text',
  },
  embedding: {
    label: MODEL_CAPABILITY_SHORT_LABELS.embedding,
    icon: 'dna',
    note: 'For semantic search and RAG, not chat',
  },
  lightweight: { label: 'Lightweight', icon: 'feather', note: 'Smallest footprint, any purpose' },
};

export const COMPATIBILITY_LABELS: Readonly<Record<CompatibilityRating, string>> = {
  optimal: 'Fits comfortably on this machine',
  moderate: 'May run slowly on this machine',
  exceeds_ram: "Likely exceeds this machine's available RAM",
};

/** How many models a group shows at first beside those that are installed. */
const SHOWN_AVAILABLE = 6;

type Models = readonly OllamaCatalogModel[];
export type CategoryChoice = ModelCategory | 'all';

export interface CategoryTab {
  readonly id: CategoryChoice;
  readonly label: string;
  readonly icon?: IconName;
  readonly count: number;
}

/** A tab for each category that has models. The search does not change their counts. */
export function categoryTabs(catalog: Models): CategoryTab[] {
  // Tabs follow the order of `MODEL_CATEGORIES`, whatever the order of the catalogue.
  const tabs = MODEL_CATEGORIES.map((id) => {
    const { label, icon } = CATEGORIES[id];
    return { id, label, icon, count: catalog.filter(({ category }) => category === id).length };
  });
  // The tab for all models is added outside the filter, so it is there even for an empty
  // catalogue.
  return [
    { id: 'all', label: 'All Models', count: catalog.length },
    ...tabs.filter(({ count }) => count > 0),
  ];
}

/** The models of a category that a search finds, the installed ones first. */
export function filterModels(catalog: Models, choice: CategoryChoice, search: string): Models {
  // A blank search is trimmed to nothing, which every text includes, so it finds all models of the
  // chosen category.
  const text = search.trim().toLowerCase();
  const found = catalog.filter(({ category, name, tag, description, parameterSize }) => {
    if (choice !== 'all' && category !== choice) return false;
    const searched = [name, tag, description, parameterSize, CATEGORIES[category].label];
    return searched.some((each) => each.toLowerCase().includes(text));
  });
  // Two passes keep the catalogue's order within the installed models and within the others.
  return [
    ...found.filter(({ isInstalled }) => isInstalled),
    ...found.filter(({ isInstalled }) => !isInstalled),
  ];
}

export interface ModelGroup extends CategoryTexts {
  readonly category: ModelCategory;
  /**
   * Counts the hidden models too, so it equals the length of `visible` plus `hiddenCount`.
   */
  readonly count: number;
  readonly visible: Models;
  readonly hiddenCount: number;
}

/**
 * Expects the installed models first, as `filterModels` returns them. In another order the cut
 * below could hide an installed model.
 */
export function groupModels(found: Models, expanded: ReadonlySet<ModelCategory>): ModelGroup[] {
  return MODEL_CATEGORIES.flatMap((category) => {
    const models = found.filter((model) => model.category === category);
    // An empty array makes `flatMap` leave the category out, so no group is without models.
    if (models.length === 0) return [];
    const installed = models.filter(({ isInstalled }) => isInstalled).length;
    // The limit grows with the installed models, so these never use up the places of the others.
    // With 3 installed and 10 others the cut is at 9, and 4 stay hidden.
    const visible = expanded.has(category) ? models : models.slice(0, installed + SHOWN_AVAILABLE);
    const hiddenCount = models.length - visible.length;
    return [{ ...CATEGORIES[category], category, count: models.length, visible, hiddenCount }];
  });
}

/** "4.4 GB", "274 MB" */
export function formatModelSize(bytes: number): string {
  // Written as a negation so that NaN ends here too, along with zero and negative sizes.
  if (!(bytes > 0)) return '0 GB';
  // Divides by powers of 1024: 4,700,000,000 bytes are about 4.38, written as 4.4 GB. Below 1 the
  // size is given in whole megabytes.
  const gigabytes = bytes / 1024 ** 3;
  return gigabytes >= 1 ? `${gigabytes.toFixed(1)} GB` : `${Math.round(bytes / 1024 ** 2)} MB`;
}
