import { DomainError, ErrorCode } from '@qor/core/errors';
import type { HandlerServices, HandlerSession } from './session-port';

type ServiceName = keyof HandlerServices;
type Service<K extends ServiceName> = NonNullable<HandlerServices[K]>;

/** The service as it is at the moment of a call: a restore or a new unlock replaces them all. */
export function serviceOf<K extends ServiceName>(session: HandlerSession, name: K): Service<K> {
  if (!session.services) throw new DomainError(ErrorCode.LOCKED, 'QOR is locked');
  const service = session.services[name];
  if (service) return service as Service<K>;
  // No other service can be missing.
  throw new DomainError(ErrorCode.LAN_UNAVAILABLE, 'The local network is not available');
}

/** Handlers that pass their payload to the method of the same name. */
export function delegate<K extends ServiceName, M extends keyof Service<K> & string>(
  session: HandlerSession,
  name: K,
  methods: readonly M[],
): Pick<Service<K>, M> {
  const handlers = methods.map((method) => {
    const handler = async (payload: unknown) => {
      const service = serviceOf(session, name) as Record<M, (payload: unknown) => unknown>;
      return service[method](payload);
    };
    return [method, handler];
  });
  return Object.fromEntries(handlers);
}
