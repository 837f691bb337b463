/*
 * Hands the listed calls to the lan service, which may be null while the other services are there;
 * such a call is then refused with LAN_UNAVAILABLE.
 */
import type { CallsOf } from '../call-types';
import type { HandlerParts } from '../handler-parts';
import { delegate } from '../services';

/** The firewall can be asked without the network service. */
export function lanHandlers({ session, firewall }: HandlerParts): CallsOf<'lan'> {
  return {
    ...delegate(session, 'lan', [
      'state',
      'setVisible',
      'newCode',
      'rename',
      'setReceive',
      'discover',
      'scan',
      'cancelScan',
      'probe',
      'pair',
      'answer',
      'forget',
      'sendWorkspace',
    ]),
    firewall: () => firewall.read(),
    // openSettings returns nothing; async makes a promise of it, and a rejection of an error.
    openFirewall: async () => firewall.openSettings(),
  };
}
