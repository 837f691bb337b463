import { Firewall, type FirewallRules } from '../lan/firewall';
import type { LanOptions } from '../lan/lan-service';
import { IS_PACKAGED } from './build';

const LOOPBACK = ['127.0.0.1'];
const BLOCKED_FOR_TESTS: FirewallRules = {
  rules: [{ action: 'Block', profile: 'Any' }],
  profiles: ['Private'],
};

/** Lets several development builds on one computer find each other, and nobody else. */
export function lanOptions({ QOR_LAN_LOOPBACK, QOR_LAN_PORT }: NodeJS.ProcessEnv): LanOptions {
  if (IS_PACKAGED || QOR_LAN_LOOPBACK !== '1') return {};
  const port = Number(QOR_LAN_PORT) || undefined;
  return { allowLoopback: true, port, searchTargets: LOOPBACK, scanTargets: LOOPBACK };
}

/** A development build can be told that it is blocked, on any system, to show what the window then says. */
export function createFirewall({ QOR_FIREWALL }: NodeJS.ProcessEnv): Firewall {
  if (IS_PACKAGED || QOR_FIREWALL !== 'blocked') return new Firewall();
  return new Firewall({ platform: 'win32', run: async () => JSON.stringify(BLOCKED_FOR_TESTS) });
}
