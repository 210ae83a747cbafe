import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { runProgram } from './run-program';

const CONNECTIONS = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Internet Settings\Connections`;

const readers: Partial<Record<NodeJS.Platform, () => Promise<boolean>>> = {
  async darwin() {
    return /^\s*(HTTPS?|ProxyAutoConfig|ProxyAutoDiscovery)Enable : 1$/m.test(
      await runProgram('scutil', ['--proxy']),
    );
  },
  async win32() {
    const value = 'DefaultConnectionSettings';
    const text = await runProgram('reg', ['query', CONNECTIONS, '/v', value]);
    // The ninth byte has a bit each for a proxy, a configuration script and automatic detection.
    const [, flags = '0'] = /REG_BINARY\s+[\dA-F]{16}([\dA-F]{2})/i.exec(text) ?? [];
    return (Number.parseInt(flags, 16) & 0b1110) !== 0;
  },
  async linux() {
    const config = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
    const [gnome, kde] = await Promise.all([
      runProgram('gsettings', ['get', 'org.gnome.system.proxy', 'mode']).catch(() => ''),
      readFile(join(config, 'kioslaverc'), 'utf8').catch(() => ''),
    ]);
    return /manual|auto/.test(gnome) || /^ProxyType=[1-4]/m.test(kde);
  },
};

/** Whether the settings of the system name any proxy, or a way to find one. Most name none. */
export async function systemMayHaveProxy(): Promise<boolean> {
  return (await readers[process.platform]?.()) ?? false;
}
