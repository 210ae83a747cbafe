/**
 * The login in a web address, anywhere in a text. A template is none: its values come from elsewhere.
 */
export const LOGINS = /(?<=\bhttps?:\/\/)([^\s/"'\\@{}<>:]{0,200}:[^\s/"'\\@{}<>]{1,2000})@/gi;

/** A login that is sealed with the key of this computer, in the address that it belongs to. */
export const SEALED_LOGINS = /orvane-sealed:([\w+/=]+)@/g;

/** The passwords of all addresses in a text. */
export const passwordsIn = (text: string): string[] =>
  Array.from(text.matchAll(LOGINS), ([, login = '']) => {
    const password = login.slice(login.indexOf(':') + 1);
    try {
      return decodeURIComponent(password);
    } catch {
      return password;
    }
  });
