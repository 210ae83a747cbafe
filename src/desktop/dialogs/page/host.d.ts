import type { FromFileDialog, FromMessageBox, PageData, ToFileDialog } from '../dialog-messages';

/** What the host puts into the page. */
declare global {
  const pageData: PageData;

  const panel: {
    send(message: FromFileDialog | FromMessageBox): void;
    onMessage: (message: ToFileDialog) => void;
  };
}
