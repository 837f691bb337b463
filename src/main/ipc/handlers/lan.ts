import { DomainError, ErrorCode } from '@qor/core/errors';
import type { CallsOf } from '../call-types';
import type { HandlerParts } from '../handler-parts';
import { delegate } from '../services';

/** The firewall can be asked without the network service. */
export function lanHandlers({ session, firewall }: HandlerParts): CallsOf<'lan'> {
  const present = () => {
    if (!firewall) throw new DomainError(ErrorCode.LAN_UNAVAILABLE, 'There is no firewall check');
    return firewall;
  };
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
    firewall: async () => present().read(),
    openFirewall: async () => present().openSettings(),
  };
}
