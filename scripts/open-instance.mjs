// Finds the Orvane that this user has open already. It runs before anything is installed or built,
// on whatever Node the machine has. src/desktop/system/single-instance.ts is the other side.
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

function dataRoot() {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support');
  if (process.platform === 'win32') return APPDATA ?? join(homedir(), 'AppData/Roaming');
  return XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** A connection to the open Orvane, or undefined. Scripted launches run side by side with it. */
async function reach() {
  const { ORVANE_E2E_TEST, ORVANE_SMOKE_TEST } = process.env;
  if (ORVANE_E2E_TEST === '1' || ORVANE_SMOKE_TEST === '1') return undefined;
  try {
    const address = readFileSync(join(dataRoot(), 'Orvane/instance/address'), 'utf8');
    const socket = connect(address);
    await once(socket, 'connect');
    return socket;
  } catch {
    return undefined;
  }
}

export async function isOpen() {
  const socket = await reach();
  socket?.destroy();
  return socket !== undefined;
}

/** Gives this launch to the open Orvane; false when there is none, or when it is just ending. */
export async function handOver() {
  const socket = await reach();
  if (!socket) return false;
  socket.setTimeout(2000, () => socket.destroy());
  socket.write(`${JSON.stringify({ args: process.argv.slice(1), folder: process.cwd() })}\n`);
  return (await text(socket).catch(() => '')) === 'received';
}
