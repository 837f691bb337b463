import { Message, type MessageBus, sessionBus, systemBus } from '@jellybrick/dbus-next';

/** A method of a service on the bus. */
export interface Method {
  destination: string;
  path: string;
  interface: string;
  member: string;
}

/** One of the two buses on which programs of a Linux desktop talk. */
export class Bus {
  readonly messages: MessageBus;

  constructor(messages: MessageBus) {
    this.messages = messages;
  }

  async call(method: Method, signature = '', ...body: unknown[]): Promise<unknown[]> {
    const answer = await this.messages.call(new Message({ ...method, signature, body }));
    return answer?.body ?? [];
  }

  /** Hears a signal from whoever sends it, with the name of its interface first. */
  listen(member: string, listener: (sender: string, ...body: unknown[]) => void): void {
    this.messages.on('message', (message) => {
      if (message.member === member) listener(message.interface, ...message.body);
    });
    const rule = `type='signal',member='${member}'`;
    this.call({ ...BUS, member: 'AddMatch' }, 's', rule).catch(() => {});
  }

  async hasService(name: string): Promise<boolean> {
    const [hasOwner] = await this.call({ ...BUS, member: 'NameHasOwner' }, 's', name);
    return hasOwner === true;
  }
}

const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

/** Null where there is no such bus. */
export function connectBus(kind: 'session' | 'system'): Promise<Bus | null> {
  return new Promise((resolve) => {
    const messages = kind === 'session' ? sessionBus() : systemBus();
    messages.on('connect', () => resolve(new Bus(messages)));
    // It also says so when the desktop ends before the program.
    (messages as NodeJS.EventEmitter).on('error', () => resolve(null));
  });
}
