/*
 * Holds webhook deliveries in memory until a computer fetches and acknowledges them. A computer
 * registers with its account and gets a token, which the function of checks on later calls; it
 * then announces triggers, and each gets an address with a secret. A call to that address becomes
 * a held event, which stays through repeated fetches until its ack. Devices, triggers and events
 * are linked only by ids, so forgetting the devices leaves the other two in place.
 */
import { randomUUID } from 'node:crypto';

import type { Accounts, CloudAccount } from './accounts';
import { data, Refusal, type Area, type CloudRequest } from './area';

/** A computer that the relay knows by its token. */
export interface RelayDevice {
  readonly token: string;
  readonly account: CloudAccount;
  readonly deviceId: string;
  /** "support" when it never connected the relay for deliveries. */
  readonly purpose: string | undefined;
}

interface RelayTrigger {
  readonly deviceId: string;
  readonly localTriggerId: string;
  secret: string;
  enabled: boolean;
}

/** A delivery that waits for its computer. */
export interface HeldEvent {
  readonly id: string;
  readonly localTriggerId: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly payload: unknown;
  readonly rawBody: string;
  readonly receivedAt?: string;
}

export interface Relay extends Area {
  readonly devices: ReadonlyMap<string, RelayDevice>;
  /** What was not acknowledged yet, oldest first. */
  readonly events: readonly HeldEvent[];
  /** Holds a delivery for the computer that has the trigger. */
  hold(localTriggerId: string, event?: Partial<HeldEvent>): HeldEvent;
  /** Whose computer asks. Refuses a token that nobody has. */
  of(request: CloudRequest): RelayDevice;
  /** Forgets every computer, as when the service was set up anew. */
  forgetDevices(): void;
}

/** Takes deliveries of outside services at public addresses, until Orvane fetches them. */
export function createRelay(accounts: Accounts): Relay {
  const devices = new Map<string, RelayDevice>();
  // Keyed by device and local trigger id, as in d1/t1, so two computers can use the same local id
  // without clashing.
  const triggers = new Map<string, RelayTrigger>();
  const events: HeldEvent[] = [];

  const hold: Relay['hold'] = (localTriggerId, more) => {
    // The given fields come last and override the defaults, even the id. No trigger has to exist
    // for the event to be held.
    const event = {
      id: randomUUID(),
      localTriggerId,
      headers: {},
      payload: null,
      rawBody: '',
      ...more,
    };
    events.push(event);
    return event;
  };
  const of: Relay['of'] = ({ headers }) => {
    // A missing header becomes the text "undefined", which matches no token, so it is refused like
    // a wrong one.
    const device = devices.get(String(headers['x-orvane-relay-token']));
    if (!device) throw new Refusal(401, 'Invalid relay token.');
    return device;
  };
  const triggerAt = ({ params }: CloudRequest): RelayTrigger => {
    const trigger = triggers.get(`${params['device']}/${params['trigger']}`);
    // Without a trigger the secret is undefined, so the second test is needed for the case that
    // both sides are. An unknown trigger and a wrong secret get the same 404.
    if (trigger?.secret !== params['secret'] || !trigger) {
      throw new Refusal(404, 'This webhook address is not in use any more.');
    }
    return trigger;
  };

  return {
    devices,
    events,
    hold,
    of,
    forgetDevices: () => devices.clear(),
    routes: {
      'POST /api/v1/relay/devices/register': (request) => {
        const account = accounts.of(request);
        const { deviceId, purpose } = request.body;
        // One computer has one token: a new one takes the place of the old.
        for (const [token, device] of devices) {
          if (device.deviceId === deviceId) devices.delete(token);
        }
        const token = randomUUID();
        devices.set(token, { token, account, deviceId, purpose });
        return data({ relayToken: token, publicApiBaseUrl: request.url.origin });
      },

      'POST /api/v1/relay/devices/disconnect': (request) => {
        // Only the token goes. Triggers and held events stay, and a later registration with the
        // same deviceId finds them again.
        devices.delete(of(request).token);
        return data();
      },

      'POST /api/v1/relay/triggers': (request) => {
        const { deviceId } = of(request);
        const { localTriggerId, enabled, rotateSecret } = request.body;
        const path = `${deviceId}/${localTriggerId}`;
        const known = triggers.get(path);
        // Announcing a trigger again keeps its secret and so its address, for example when only
        // enabled changes. With rotateSecret a new secret is made, and the old address gets 404
        // from then on.
        const secret = known && !rotateSecret ? known.secret : randomUUID();
        triggers.set(path, { deviceId, localTriggerId, secret, enabled });
        const { origin } = request.url;
        return data({
          url: `${origin}/api/v1/relay/webhooks/${deviceId}.${localTriggerId}/${secret}`,
        });
      },

      'DELETE /api/v1/relay/triggers/:trigger': (request) => {
        triggers.delete(`${of(request).deviceId}/${request.params['trigger']}`);
        return data();
      },

      'GET /api/v1/relay/events': (request) => {
        const { deviceId } = of(request);
        return data(
          events.filter(({ localTriggerId }) => {
            // An event names only the local trigger id, so its owners are looked up at each fetch.
            // If d1 and d2 both have t1, both see the event. One without an owner, as after its
            // trigger was deleted, goes to whichever computer asks.
            const owners = [...triggers.values()].filter(
              (one) => one.localTriggerId === localTriggerId,
            );
            return owners.length === 0 || owners.some((one) => one.deviceId === deviceId);
          }),
        );
      },

      'POST /api/v1/relay/events/:event/ack': (request) => {
        of(request);
        const index = events.findIndex(({ id }) => id === request.params['event']);
        // An unknown id is no error, so an ack sent again after a lost reply succeeds too.
        if (index >= 0) events.splice(index, 1);
        return data();
      },

      /** Where the outside services call. */
      'POST /api/v1/relay/webhooks/:device.:trigger/:secret': (request) => {
        // Both ids stand in one path segment, and the device part takes as much as it can: a.b.c
        // gives the device a.b and the trigger c.
        const { localTriggerId, enabled } = triggerAt(request);
        if (!enabled) throw new Refusal(403, 'This trigger is disabled.');
        // The raw text is kept beside the parsed payload, because writing JSON out again need not
        // give the same bytes. Header values that are lists are joined with commas.
        const { id } = hold(localTriggerId, {
          headers: Object.fromEntries(
            Object.entries(request.headers).map(([name, value]) => [name, String(value)]),
          ),
          payload: request.body,
          rawBody: request.bytes.toString(),
          receivedAt: new Date().toISOString(),
        });
        return data({ eventId: id });
      },

      'GET /api/v1/relay/webhooks/:device.:trigger/:secret/health': (request) => {
        // Checks that the trigger exists and the secret fits, but not whether it is enabled, so a
        // disabled trigger answers here too.
        triggerAt(request);
        return data();
      },
    },
  };
}
