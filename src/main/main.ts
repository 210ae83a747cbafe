import { installDesktop } from '../desktop/desktop';
import { createDesktop } from '../desktop/host';
import { enter } from './startup/enter';

installDesktop(createDesktop());
if (await enter()) {
  // The browser takes longest to come up: the rest of the program loads meanwhile.
  const { launch } = await import('./startup/launch');
  await launch();
}
