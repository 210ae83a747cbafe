/*
 * Runs Dovecot and Exim as child processes on two loopback ports, both working on one mail folder
 * inside a temporary directory: Exim delivers what comes in over SMTP, and Dovecot serves the same
 * folder over IMAP. The folders and both configuration files have to exist before the servers are
 * spawned. The caller gets the ports once each server has greeted; if one does not, both are ended
 * and the directory is removed before the error goes on.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { freePort } from '../../src/main/workspaces/run/ports';

/** Mailboxes on this machine, read over IMAP and written to over SMTP. */
export interface MailServers {
  readonly imapPort: number;
  readonly smtpPort: number;
  /** Of everybody. */
  readonly password: string;
  stop(): Promise<void>;
}

const DOVECOT = '/usr/sbin/dovecot';
const EXIM = '/usr/sbin/exim4';

/** Both hand their work to other users, which only root can. */
export const hasMailServers = process.getuid?.() === 0 && existsSync(DOVECOT) && existsSync(EXIM);

/** Who has a mailbox here. The server refuses e-mails to anybody else. */
const PEOPLE = ['anna', 'bert'];
const PASSWORD = 'mailbox-password';

export async function startMailServers(): Promise<MailServers> {
  // The folder of the tests is closed to other users.
  const data = mkdtempSync('/tmp/orvane-mail-');
  // The option is "-u" or "-g", for the number of the user or of its group.
  const user = (option: string) =>
    Number(execFileSync('id', [option, 'Debian-exim'], { encoding: 'utf8' }));
  const [uid, gid] = [user('-u'), user('-g')];
  // mkdtempSync makes a folder that its owner alone can enter, but the servers work as the Exim
  // user.
  chmodSync(data, 0o755);
  for (const folder of ['mail', 'spool']) {
    mkdirSync(join(data, folder));
    chownSync(join(data, folder), uid, gid);
  }
  // Both configurations need their port in the text, so the ports are chosen before anything
  // starts.
  const [imapPort, smtpPort] = [await freePort(), await freePort()];

  // The user database gives every mailbox the uid and gid of Exim, so Dovecot can read what Exim
  // has written. Any name gets in with the password.
  writeFileSync(
    join(data, 'dovecot.conf'),
    `
base_dir = ${data}/run
log_path = ${data}/dovecot.log
protocols = imap
listen = 127.0.0.1
ssl = no
disable_plaintext_auth = no
mail_location = maildir:${data}/mail/%n
first_valid_uid = 1
service imap-login {
  inet_listener imap {
    port = ${imapPort}
  }
  inet_listener imaps {
    port = 0
  }
}
passdb {
  driver = static
  args = "password=${PASSWORD}"
}
userdb {
  driver = static
  args = uid=${uid} gid=${gid} home=${data}/mail/%n allow_all_users=yes
}
`,
  );
  // The backslash before "${if" keeps that expression for Exim; the others are filled in here.
  // With PLAIN, $auth2 is the user name and $auth3 the password.
  writeFileSync(
    join(data, 'exim.conf'),
    `
exim_user = ${uid}
exim_group = ${gid}
deliver_drop_privilege = true
spool_directory = ${data}/spool
log_file_path = ${data}/spool/%slog
local_interfaces = 127.0.0.1
daemon_smtp_ports = ${smtpPort}
primary_hostname = mail.example.test
hosts_treat_as_local = *
tls_advertise_hosts =
acl_smtp_rcpt = recipients
begin acl
recipients:
  accept authenticated = *
         local_parts = ${PEOPLE.join(' : ')}
  deny message = Nobody here has this name
begin routers
people:
  driver = accept
  local_parts = ${PEOPLE.join(' : ')}
  transport = mailbox
begin transports
mailbox:
  driver = appendfile
  directory = ${data}/mail/$local_part_data
  maildir_format
  delivery_date_add
  create_directory
begin authenticators
plain:
  driver = plaintext
  public_name = PLAIN
  server_condition = \${if eq{$auth3}{${PASSWORD}}}
  server_set_id = $auth2
`,
  );
  // Both commands stay in the foreground, so that the signal in `end` reaches the server itself.
  const options = { stdio: 'ignore', cwd: data } as const;
  const servers = [
    spawn(DOVECOT, ['-F', '-c', join(data, 'dovecot.conf')], options),
    spawn(EXIM, ['-C', join(data, 'exim.conf'), '-bdf'], options),
  ];
  const stop = async () => {
    // The folder goes last, because running servers still write to it.
    await Promise.all(servers.map(end));
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    await Promise.all([answers(imapPort, servers[0]), answers(smtpPort, servers[1])]);
  } catch (error) {
    await stop();
    throw error;
  }
  return { imapPort, smtpPort, password: PASSWORD, stop };
}

/**
 * Both protocols let the server speak first, so the first data proves more than an open port. With
 * 600 tries and 50 ms between them it waits at least 30 seconds, but gives up early once the
 * process has exited.
 */
async function answers(port: number, server: ChildProcess | undefined): Promise<void> {
  for (let tries = 0; tries < 600 && server?.exitCode === null; tries++) {
    const socket = connect(port, '127.0.0.1');
    const isOpen = await new Promise((resolve) => {
      socket.once('data', () => resolve(true));
      socket.once('error', () => resolve(false));
    });
    socket.destroy();
    if (isOpen) return;
    await delay(50);
  }
  throw new Error(`The mail server on port ${port} did not start.`);
}

async function end(server: ChildProcess): Promise<void> {
  // A process that has ended sends no second "exit", so waiting for one would hang.
  if (server.exitCode !== null || server.signalCode) return;
  server.kill('SIGTERM');
  await new Promise((resolve) => server.once('exit', resolve));
}
