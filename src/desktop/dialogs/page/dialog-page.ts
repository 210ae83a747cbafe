/*
 * Applies the theme to the root element, then builds the view for the kind of setup.
 */
import { showFileDialog } from './file-dialog-view';
import { showMessageBox } from './message-box-view';

const { theme, setup } = pageData;
for (const [name, value] of Object.entries(theme)) {
  document.documentElement.style.setProperty(name, value);
}
if (setup.kind === 'file') showFileDialog(setup);
else showMessageBox(setup);
