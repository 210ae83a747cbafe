/*
 * Builds the page of the file dialog and keeps it in step with the host. Moving to another folder
 * only sends a request; the list, path bar and history change when receive gets the reply, so a
 * refused request leaves them alone. A selection runs from the list through choose into chosen,
 * and accept sends it, or the typed name when saving. Filtering by kind and by hidden names
 * happens here, on entries that the list already holds.
 */
import { Eye, FolderPlus } from 'lucide-static';

import type { FileDialogSetup, FolderEntry, ToFileDialog } from '../dialog-messages';
import { element, iconButton } from './element';
import { createFileList } from './file-list';
import { createFolderHistory } from './folder-history';
import { bindKeys } from './keys';
import { createPathBar } from './path-bar';
import { createPlacesList } from './places-list';
import { ask } from './question';
import { createSaveName } from './save-name';
import { createSortHeader } from './sort-header';

export function showFileDialog({ purpose, filters, ...setup }: FileDialogSetup): void {
  const isSaving = purpose === 'save';
  // The path may be absolute, the name of an entry or "..", since the host resolves it from the
  // folder that it has open.
  const show = (path: string) => panel.send({ show: path });
  let folderName = '';
  let chosen: readonly FolderEntry[] = [];
  let showsHidden = false;
  /** Whether all entries of the folder have come. */
  let isComplete = false;

  const history = createFolderHistory(show);
  const pathBar = createPathBar(show, (typed) => panel.send({ typed }));
  const places = createPlacesList(setup.places, show);
  const saveName = createSaveName(setup.name, filters);
  const list = createFileList({
    several: setup.several,
    // A folder dialog still lists files, but they cannot be selected.
    isUsable: ({ isFolder }) => isFolder || purpose !== 'folder',
    onSelect: choose,
    // Accepting needs no entry, because the selection is already in chosen.
    onOpen: (entry) => (entry.isFolder ? show(entry.name) : accept()),
  });

  const hidden = iconButton(Eye, 'Hidden files (Ctrl+H)', () => {
    showsHidden = !showsHidden;
    hidden.ariaPressed = String(showsHidden);
    applyFilter();
  });
  const newFolder = iconButton(FolderPlus, 'New folder (Ctrl+Shift+N)', async () => {
    const name = await ask({ title: 'New folder', accept: 'Create', text: 'New folder' });
    if (name !== undefined) panel.send({ createFolder: name });
  });
  newFolder.hidden = !setup.newFolder;

  const kinds = element(
    'select',
    { className: 'field', ariaLabel: 'Kind of file', hidden: filters.length < 2 },
    ...filters.map(({ name }) => new Option(name)),
  );
  kinds.onchange = () => {
    const filter = filters[kinds.selectedIndex];
    if (filter) saveName.changeKind(filter);
    applyFilter();
  };

  const emptyNote = element('p', { className: 'empty', hidden: true });
  const problem = element('p', { className: 'problem', role: 'alert' });
  const summary = element('output', { className: 'summary' });
  const button = (label: string, className: string, onclick: () => void) =>
    element('button', { type: 'button', className, onclick }, label);
  const confirm = button(setup.button, 'button primary', () => accept());

  document.body.className = 'file-dialog';
  document.body.append(
    element(
      'header',
      {},
      history.back,
      history.forward,
      history.up,
      pathBar.element,
      newFolder,
      hidden,
    ),
    places.element,
    element('main', {}, createSortHeader(list.sort), list.element, emptyNote),
    problem,
    element(
      'footer',
      {},
      isSaving ? element('label', {}, 'Name', saveName.field) : summary,
      kinds,
      button('Cancel', 'button', cancel),
      confirm,
    ),
  );

  function choose(entries: readonly FolderEntry[]): void {
    chosen = entries;
    const [entry] = entries;
    // Selecting a file offers its name for saving; selecting a folder leaves the typed name
    // untouched.
    if (isSaving && entry && !entry.isFolder) saveName.field.value = entry.name;
    // Only choosing files needs a selection: saving takes the name field, and a folder dialog can
    // answer with the shown folder.
    confirm.disabled = purpose === 'files' && !entry;
    // Without a selection, a folder dialog takes the folder that it shows.
    const taken = entry?.name ?? (purpose === 'folder' ? folderName : '');
    summary.textContent = entries.length > 1 ? `${entries.length} files` : taken;
  }

  function accept(replace = false): void {
    const names = isSaving ? [saveName.field.value] : chosen.map(({ name }) => name);
    // Without filters the selected index is -1. The host gets 0 instead, which finds no filter in
    // its empty list either.
    panel.send({ choose: names, filter: Math.max(0, kinds.selectedIndex), replace });
  }

  function cancel(): void {
    panel.send({ cancel: true });
  }

  function applyFilter(): void {
    const endings = filters[kinds.selectedIndex]?.extensions ?? ['*'];
    // Expects a name in lower case, so only the ending is converted here.
    const fits = (name: string) =>
      endings.some((ending) => ending === '*' || name.endsWith(`.${ending.toLowerCase()}`));
    // Folders pass whatever kind is chosen, but one whose name starts with a dot still needs
    // hidden files to be shown.
    list.filter(
      ({ name, isFolder }) =>
        (showsHidden || !name.startsWith('.')) && (isFolder || fits(name.toLowerCase())),
    );
    noteEmptiness();
  }

  function noteEmptiness(): void {
    // Until the last entries have come, an empty list may just be waiting for them.
    emptyNote.hidden = !isComplete || !list.isEmpty();
    emptyNote.textContent =
      filters.length > 0 ? 'No files of this kind here' : 'This folder is empty';
  }

  async function receive(message: ToFileDialog): Promise<void> {
    // Entries come in many parts and must not wipe out a problem that is being shown. Other
    // messages replace it or clear it.
    if (!('entries' in message)) problem.textContent = 'problem' in message ? message.problem : '';
    if ('folder' in message) {
      history.visit(message.folder);
      pathBar.show(message.folder, message.trail);
      places.show(message.folder);
      isComplete = false;
      // Must be set before the list is cleared: clearing reports an empty selection to choose,
      // which shows this name in a folder dialog.
      folderName = message.trail.at(-1)?.label ?? '';
      list.clear(message.select);
      noteEmptiness();
    } else if ('entries' in message) {
      list.add(message.entries, message.complete);
      isComplete = message.complete;
      noteEmptiness();
    } else if ('replace' in message) {
      // The host has dropped the first attempt and keeps no memory of it, so agreeing sends the
      // whole choice again.
      const answer = await ask({
        title: `Replace “${message.replace}”?`,
        detail: 'A file of this name is already there. Replacing it overwrites what it holds.',
        accept: 'Replace',
        isDangerous: true,
      });
      if (answer !== undefined) accept(true);
    }
  }

  // The list stops the keys that it handles itself, so Enter on a selected row does not also run a
  // binding from here.
  bindKeys({
    everywhere: {
      escape: cancel,
      'control+enter': () => accept(),
      'control+l': () => pathBar.edit(),
      'control+h': () => hidden.click(),
      'control+shift+n': () => newFolder.click(),
      'alt+arrowleft': () => history.back.click(),
      'alt+arrowright': () => history.forward.click(),
      'alt+arrowup': () => history.up.click(),
    },
    inText: { enter: () => accept() },
    outsideText: {
      // In a text field these keys delete or move the cursor, so they lead up only outside one.
      backspace: () => history.up.click(),
      arrowleft: () => history.up.click(),
      '/': () => pathBar.edit('/'),
      '~': () => pathBar.edit('~'),
    },
  });

  // Before this the list lets everything through; the filter has to be in place before the first
  // entries arrive.
  applyFilter();
  // Brings the confirm button and the summary into the state for no selection.
  choose([]);
  panel.onMessage = (message) => void receive(message);
  if (isSaving) saveName.begin();
  else list.focus();
}
