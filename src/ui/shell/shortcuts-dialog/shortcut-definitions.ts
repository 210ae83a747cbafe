/*
 * Holds the texts of the shortcuts cheatsheet and the search over them. The dialog passes the
 * typed text to filterShortcuts and sorts the hits under the categories, whose ids tie the two
 * lists together. No key is bound here: installShortcuts has its own list for the main window, so
 * a chord changed there must be changed here by hand.
 */
import type { IconName } from '../../kit/icon/icons';

export interface ShortcutCategory {
  /**
   * Definitions take their category from this union, so a misspelled one doesn't compile. A new id
   * also needs an entry in SHORTCUT_CATEGORIES, or the dialog has no group for its shortcuts; the
   * compiler doesn't notice that.
   */
  readonly id: 'global' | 'assistant' | 'workspace' | 'workflow';
  readonly label: string;
  readonly icon: IconName;
}

export interface ShortcutDefinition {
  readonly id: string;
  readonly category: ShortcutCategory['id'];
  readonly label: string;
  readonly description: string;
  /** One key cap each. */
  readonly keys: readonly string[];
}

/**
 * The dialog shows its groups in this order. The labels are headings only and aren't searched.
 */
export const SHORTCUT_CATEGORIES: readonly ShortcutCategory[] = [
  { id: 'global', label: 'Global Navigation', icon: 'command' },
  { id: 'assistant', label: 'Assistant & AI Composer', icon: 'sparkles' },
  { id: 'workspace', label: 'IDE & Code Workspace', icon: 'code' },
  { id: 'workflow', label: 'Workflow & Graph Canvas', icon: 'workflow' },
];

/**
 * Within a group the order here is kept. The test counts hits over this list, so a new entry can
 * change its numbers.
 */
export const SHORTCUT_DEFINITIONS: readonly ShortcutDefinition[] = [
  {
    id: 'global-command-palette',
    category: 'global',
    label: 'Command Center & Search',
    description: 'Open quick switcher and command palette',
    keys: ['Ctrl', 'K'],
  },
  {
    id: 'global-shortcuts-help',
    category: 'global',
    label: 'Keyboard Shortcuts Cheatsheet',
    description: 'Show universal keyboard shortcuts modal',
    keys: ['Ctrl', '/'],
  },
  {
    id: 'global-toggle-sidebar',
    category: 'global',
    label: 'Toggle Sidebar',
    description: 'Collapse or expand the navigation sidebar',
    keys: ['Ctrl', 'B'],
  },
  {
    id: 'global-close-modal',
    category: 'global',
    label: 'Close Active Modal',
    description: 'Dismiss open dialog or cancel operation',
    keys: ['Esc'],
  },
  {
    id: 'assistant-send-prompt',
    category: 'assistant',
    label: 'Send Prompt',
    description: 'Dispatch message to the active AI agent',
    keys: ['Enter'],
  },
  {
    id: 'assistant-newline',
    category: 'assistant',
    label: 'Insert Newline',
    description: 'Add a line break without sending the prompt',
    keys: ['Shift', 'Enter'],
  },
  {
    id: 'assistant-new-session',
    category: 'assistant',
    label: 'New AI Session',
    description: 'Clear active context and start a clean chat',
    keys: ['Ctrl', 'L'],
  },
  {
    id: 'workspace-save-file',
    category: 'workspace',
    label: 'Save File / Spec',
    description: 'Write buffer modifications to disk',
    keys: ['Ctrl', 'S'],
  },
  {
    id: 'workspace-find-files',
    category: 'workspace',
    label: 'Quick Open File',
    description: 'Search and navigate workspace files',
    keys: ['Ctrl', 'P'],
  },
  {
    id: 'workspace-global-find',
    category: 'workspace',
    label: 'Search in Workspace',
    description: 'Find text across all project files',
    keys: ['Ctrl', 'Shift', 'F'],
  },
  {
    id: 'workspace-terminal-toggle',
    category: 'workspace',
    label: 'Toggle Terminal',
    description: 'Show or hide the integrated PTY shell',
    keys: ['Ctrl', '`'],
  },
  {
    id: 'workflow-undo',
    category: 'workflow',
    label: 'Undo Workflow Edit',
    description: 'Revert last canvas step modification',
    keys: ['Ctrl', 'Z'],
  },
  {
    id: 'workflow-redo',
    category: 'workflow',
    label: 'Redo Workflow Edit',
    description: 'Reapply undone canvas change',
    keys: ['Ctrl', 'Y'],
  },
  {
    id: 'workflow-zoom',
    category: 'workflow',
    label: 'Zoom Canvas',
    description: 'Zoom in or out on the visual node graph',
    keys: ['Wheel / Pinch'],
  },
  {
    id: 'workflow-pan',
    category: 'workflow',
    label: 'Pan Workspace',
    description: 'Click and drag canvas backdrop to pan',
    keys: ['Drag'],
  },
];

/** The shortcuts in which every word of the query is found; "Ctrl+K" is two words. */
export function filterShortcuts(query: string): readonly ShortcutDefinition[] {
  // Plus signs and spaces both separate words, and empty pieces are dropped. " + " therefore
  // leaves no word at all, and a query without words keeps the whole list.
  const words = query
    .toLowerCase()
    .split(/[+\s]+/)
    .filter(Boolean);
  return SHORTCUT_DEFINITIONS.filter(({ label, description, category, keys }) => {
    // The category's id is searched, not its heading: "global" finds all four of its shortcuts,
    // while "navigation" finds only Toggle Sidebar, by its description.
    const text = [label, description, category, ...keys, keys.join('+')].join(' ').toLowerCase();
    // Words match inside other words and in any order. "ctrl+k" keeps eight shortcuts, not one,
    // since the k is also found in "workspace", "workflow" and "Keyboard".
    return words.every((word) => text.includes(word));
  });
}
