/*
 * Takes a picture of the screen by having a program of the system write it to a file, then reading
 * that file back. The platform and session decide which programs are candidates, and they are
 * tried in order until one both ends well and leaves a readable file. Each call works in its own
 * temporary folder, and the failures are gathered for the final error.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { runPowerShell, runProgram } from './run-program';

type Capture = (file: string) => Promise<unknown>;

/**
 * The file goes last, so an option that takes it as its value, such as `-f` or `--output`, must
 * end the list.
 */
const program =
  (name: string, ...args: string[]): Capture =>
  (file) =>
    runProgram(name, [...args, file], { timeoutMs: 15_000 });

const windowsScript = `
  Add-Type -AssemblyName System.Windows.Forms, System.Drawing;
  $area = [Windows.Forms.Screen]::PrimaryScreen.Bounds;
  $picture = New-Object Drawing.Bitmap $area.Width, $area.Height;
  [Drawing.Graphics]::FromImage($picture).CopyFromScreen($area.Location, [Drawing.Point]::Empty, $area.Size);
  $picture.Save($env:ORVANE_TARGET)`;

/** Ways to take a picture of the screen without asking; the first that works is taken. */
function captures(): readonly Capture[] {
  if (process.platform === 'darwin') return [program('screencapture', '-x', '-m')];
  if (process.platform === 'win32') return [(file) => runPowerShell(windowsScript, file)];
  const anySession = [
    program('gnome-screenshot', '-f'),
    program('spectacle', '--background', '--nonotify', '--current', '--output'),
    program('grim'),
  ];
  // These see only black under Wayland.
  const x11 = [
    program('scrot', '--overwrite'),
    program('maim'),
    program('import', '-window', 'root'),
  ];
  return process.env.WAYLAND_DISPLAY ? anySession : [...anySession, ...x11];
}

/** A picture of the screen as PNG. */
export async function captureScreen(): Promise<Uint8Array> {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-screen-'));
  const file = join(folder, 'screen.png');
  const failures: unknown[] = [];
  try {
    for (const capture of captures()) {
      try {
        await capture(file);
        // The `await` matters: a program that ends well but writes no file fails here, inside the
        // `try`, and the next one gets its turn.
        return await readFile(file);
      } catch (failure) {
        failures.push(failure);
      }
    }
  } finally {
    // Runs on success too, but only after the picture has been read into memory.
    await rm(folder, { recursive: true, force: true });
  }
  throw new AggregateError(
    failures,
    process.platform === 'linux'
      ? 'No picture of the screen could be taken. Install gnome-screenshot, spectacle or grim for it.'
      : 'No picture of the screen could be taken. Allow screen recording in the settings of the system.',
  );
}
