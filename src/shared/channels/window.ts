import { answeredDirectly, carries, commandGroup, eventGroup } from '#shared/commands/declare';

export const events = eventGroup({
  /** The operating system switched between light and dark appearance. */
  themeOsSync: carries<'dark' | 'light'>(),
  /** The screens are to go to the in-app route whose path is the payload. */
  openRoute: carries<string>(),
});

/** The calling window itself. These commands are answered outside the routes. */
export const commands = commandGroup('window', {
  updateIcon: {},
  updateChrome: {},
  minimize: {},
  maximize: {},
  close: {},
});

export const contracts = () => ({
  updateIcon: answeredDirectly<void>(),
  updateChrome: answeredDirectly<void>(),
  minimize: answeredDirectly<void>(),
  maximize: answeredDirectly<void>(),
  close: answeredDirectly<void>(),
});
