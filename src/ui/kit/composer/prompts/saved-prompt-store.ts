import { Service, computed, signal } from '@angular/core';

import { readStored } from '../../../services/stored-value';
import { DEFAULT_CATEGORY, type SavedPrompt, UNTITLED, builtInPrompts } from './saved-prompt';

const STORAGE_KEY = 'qx_saved_prompts_v1';

type Library = readonly SavedPrompt[];

export interface SavedPromptInput {
  /** Of the prompt that changes; a new one has none. */
  readonly id?: string;
  readonly title: string;
  readonly content: string;
  readonly category?: string;
  /** Without tags a prompt keeps those it has. */
  readonly tags?: readonly string[];
}

/**
 * The user's library of prompts. All windows share the stored one: each change starts from what is
 * stored at that moment, and throws when it can't be stored.
 */
@Service()
export class SavedPromptStore {
  private readonly library = signal<Library>(readLibrary() ?? []);

  readonly prompts = this.library.asReadonly();
  readonly categories = computed(() => {
    const used = this.prompts().map(({ category }) => category.trim());
    const others = used.filter(Boolean).toSorted((one, other) => one.localeCompare(other));
    return [...new Set([DEFAULT_CATEGORY, ...others])];
  });

  constructor() {
    if (this.prompts().length === 0) this.startLibrary();
    window.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEY) this.library.set(this.latest());
    });
  }

  /** Adds a prompt in front of the others, or changes one in its place. */
  savePrompt({ id, title, content, category, tags }: SavedPromptInput): SavedPrompt {
    const now = new Date().toISOString();
    const latest = this.latest();
    const old = latest.find((prompt) => prompt.id === id);
    const saved: SavedPrompt = {
      id: id ?? newId(),
      title: title.trim() || UNTITLED,
      content: content.trim(),
      category: category?.trim() || DEFAULT_CATEGORY,
      tags: tags ?? old?.tags ?? [],
      createdAt: old?.createdAt ?? now,
      updatedAt: now,
    };
    this.keep(old ? latest.map((each) => (each === old ? saved : each)) : [saved, ...latest]);
    return saved;
  }

  deletePrompt(id: string): void {
    this.keep(this.latest().filter((prompt) => prompt.id !== id));
  }

  resetToDefaults(): void {
    this.keep(builtInPrompts);
  }

  private startLibrary(): void {
    try {
      this.resetToDefaults();
    } catch {
      // They come with every window anyway.
      this.library.set(builtInPrompts);
    }
  }

  private latest(): Library {
    return readLibrary() ?? this.prompts();
  }

  private keep(library: Library): void {
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(library));
    } catch {
      throw new Error('The prompt library is full. Delete prompts that you no longer need.');
    }
    this.library.set(library);
  }
}

/** Nothing when no library is stored. What a record lacks is filled in. */
function readLibrary(): Library | undefined {
  const stored = readStored(STORAGE_KEY);
  if (!Array.isArray(stored)) return undefined;
  const blank = {
    title: UNTITLED,
    content: '',
    category: '',
    tags: [],
    createdAt: '',
    updatedAt: '',
  };
  return stored
    .filter((record) => typeof Object(record).id === 'string')
    .map((record) => ({ ...blank, ...record }));
}

function newId(): string {
  return `prompt-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`;
}
