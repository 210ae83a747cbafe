import { installDesktop } from '../desktop/desktop';
import { createDesktop } from '../desktop/host';
import { launch } from './startup/launch';

installDesktop(createDesktop());
await launch();
