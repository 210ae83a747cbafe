/** The name by which the theme knows the window's way to the main process. */
export { IpcClient as Commands } from './ipc-client';
