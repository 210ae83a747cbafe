import { desktopIfAny } from '../../desktop/desktop';

/** Where a launcher for development keeps its copy of the runtime, below a user's own folder. */
const DEVELOPMENT_RUNTIME = '\\.orvane\\development-runtime\\';

export const isDevelopmentRuntime: boolean =
  Boolean(process.env['ORVANE_DEV_SERVER']) ||
  process.execPath.replaceAll('/', '\\').toLowerCase().includes(DEVELOPMENT_RUNTIME);

/** True in an installed application, false when it runs from its sources or for development. */
export function isProductionRuntime(): boolean {
  return !isDevelopmentRuntime && desktopIfAny()?.app.packaged === true;
}

/** Whether a stored address of the cloud API may be used: an installed application insists on HTTPS. */
export function isUsableStoredOrigin(raw: string): boolean {
  return !isProductionRuntime() || URL.parse(raw)?.protocol === 'https:';
}
