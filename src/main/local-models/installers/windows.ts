/*
 * Runs the Windows installer silently, but only after PowerShell has reported its Authenticode
 * signature and that report has been judged. The judgement takes plain text, so it can be
 * exercised without PowerShell.
 */
import { silentInstallArgs } from '../runtime-platforms';
import { askTool, runProcess } from './run-process';

const SIGNATURE_LIMIT_MS = 60_000;

export async function runWindowsInstaller(file: string, signal: AbortSignal): Promise<void> {
  await verifyWindowsSignature(file);
  await runProcess(file, silentInstallArgs('win32'), signal);
}

async function verifyWindowsSignature(file: string): Promise<void> {
  // Inside a single-quoted PowerShell string a quote is written twice, so O'Neil becomes O''Neil
  // and the path stays one literal. LiteralPath also keeps brackets from acting as wildcards.
  const query = `$found = Get-AuthenticodeSignature -LiteralPath '${file.replaceAll("'", "''")}'; Write-Output "$($found.Status)|$($found.SignerCertificate.Subject)"`;
  const { output, exitCode } = await askTool(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-Command', query],
    SIGNATURE_LIMIT_MS,
  );
  if (exitCode !== 0) {
    throw new Error(
      'Could not verify the Ollama installer signature. Use the official download page instead.',
    );
  }
  assertSignedByPublisher(output);
}

/** Judges "<status>|<subject of the signer>". */
export function assertSignedByPublisher(signature: string): void {
  // An unsigned file yields no subject, but its status already fails the first check.
  const [status, subject = ''] = signature.trim().split('|');
  if (status !== 'Valid') {
    throw new Error('The downloaded Ollama installer failed Authenticode verification.');
  }
  if (!/ollama/i.test(subject)) {
    throw new Error(
      'The downloaded Ollama installer is signed by an unexpected publisher and was not run.',
    );
  }
}
