import type { QuitCoordinator, QuitReason } from './quit-coordinator';

let installed: QuitCoordinator | undefined;
let declared: QuitReason | undefined;

/** Makes this the coordinator of the process, and tells it of a reason that was declared before. */
export function registerQuitCoordinator(coordinator: QuitCoordinator): void {
  installed = coordinator;
  if (declared) coordinator.allowQuitWithoutPrompt(declared);
}

/** Says that the quit that follows needs no confirmation. The first reason holds for good. */
export function declareQuitWithoutPrompt(reason: QuitReason): void {
  if (installed) installed.allowQuitWithoutPrompt(reason);
  else declared ??= reason;
}

/** The coordinator, or undefined outside the application. */
export const quitCoordinator = (): QuitCoordinator | undefined => installed;
