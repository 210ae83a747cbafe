/*
 * Marks lines in two independent ways: a narrow gutter for git changes, and line backgrounds for
 * merge conflicts. Both keep their marks in a state field and map them through each change, so
 * they move along with the text. The git marks are fixed when the extension is built, whereas
 * conflicts arrive later through an effect that replaces all earlier ones.
 */
import { type Extension, RangeSet, StateEffect, StateField, type Text } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView, GutterMarker, gutter } from '@codemirror/view';

import type { ConflictBlock, GitLineChanges } from '../text-marks';

class GitMark extends GutterMarker {
  constructor(private readonly kind: keyof GitLineChanges) {
    super();
  }

  override toDOM(): HTMLElement {
    const mark = document.createElement('span');
    mark.className = `cm-git-change cm-git-${this.kind}`;
    mark.textContent = '\u00a0';
    return mark;
  }
}

/** The last one that a line has counts. */
const GIT_MARKS = [
  ['removed', new GitMark('removed')],
  ['added', new GitMark('added')],
  ['modified', new GitMark('modified')],
] as const;

/** Shows what git would tell about each line. The marks go with their lines while the text changes. */
export function gitGutter(changes: GitLineChanges | null, doc: Text): Extension {
  // Line numbers count from 1 here. The positions are worked out from `doc`, so the editor has to
  // start with that same text.
  const lines = new Map<number, GutterMarker>();
  for (const [kind, mark] of GIT_MARKS) {
    // `doc.line` throws for a line that does not exist, so numbers past the end are left out.
    for (const line of changes?.[kind] ?? []) if (line <= doc.lines) lines.set(line, mark);
  }
  if (lines.size === 0) return [];
  const ranges = [...lines].map(([line, mark]) => mark.range(doc.line(line).from));
  const marks = StateField.define<RangeSet<GutterMarker>>({
    create: () => RangeSet.of(ranges, true),
    update: (set, { changes: made }) => set.map(made),
  });
  return [
    marks,
    gutter({ class: 'cm-git-gutter', markers: ({ state }) => state.field(marks) }),
    gitLook,
  ];
}

/** The gutter takes no room of its own: marks that come and go move no text. */
const gitLook = EditorView.baseTheme({
  '.cm-git-gutter': { width: '4px', marginLeft: '-4px' },
  '.cm-git-gutter .cm-gutterElement': { display: 'flex' },
  '.cm-git-change': { width: '3px', overflow: 'hidden' },
  '.cm-git-added': { backgroundColor: 'var(--qx-success)' },
  '.cm-git-modified': { backgroundColor: 'var(--qx-info)' },
  '.cm-git-removed': { width: '4px', borderTop: '3px solid var(--qx-danger)' },
});

const showConflicts = StateEffect.define<readonly ConflictBlock[]>();

const MARKER = Decoration.line({ class: 'cm-conflict-marker' });
const CURRENT = Decoration.line({ class: 'cm-conflict-current' });
const BASE = Decoration.line({ class: 'cm-conflict-base' });
const INCOMING = Decoration.line({ class: 'cm-conflict-incoming' });

const conflictLines = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(lines, { changes, effects, state }) {
    // `state` is the one after the transaction, so the blocks must describe the text as it is
    // then.
    const shown = effects.find((effect) => effect.is(showConflicts));
    return shown ? decorate(shown.value, state.doc) : lines.map(changes);
  },
  provide: (field) => EditorView.decorations.from(field),
});

function decorate(blocks: readonly ConflictBlock[], doc: Text): DecorationSet {
  const ranges = blocks.flatMap(({ startLine, baseLine, separatorLine, endLine }) => {
    const markers = [startLine, baseLine, separatorLine, endLine];
    return Array.from({ length: endLine - startLine + 1 }, (_, index) => {
      const line = startLine + index;
      if (line >= doc.lines) return [];
      const side = line > separatorLine ? INCOMING : line > (baseLine ?? endLine) ? BASE : CURRENT;
      return (markers.includes(line) ? MARKER : side).range(doc.line(line + 1).from);
    }).flat();
  });
  // Nothing is sorted here: the blocks must come in the order of the text and not overlap, or
  // CodeMirror throws.
  return Decoration.set(ranges);
}

const conflictLook = EditorView.baseTheme({
  '.cm-conflict-marker': { backgroundColor: 'var(--qx-hover)', color: 'var(--qx-text-muted)' },
  '.cm-conflict-current': { backgroundColor: 'var(--qx-success-soft)' },
  '.cm-conflict-base': { backgroundColor: 'var(--qx-hover)' },
  '.cm-conflict-incoming': { backgroundColor: 'var(--qx-info-soft)' },
});

/** Tells the two sides of each merge conflict apart. */
export const conflictMarks: Extension = [conflictLines, conflictLook];

/**
 * An empty list removes all marks. The editor needs `conflictMarks` among its extensions, or the
 * effect has no result.
 */
export function markConflicts(view: EditorView, blocks: readonly ConflictBlock[]): void {
  view.dispatch({ effects: showConflicts.of(blocks) });
}
