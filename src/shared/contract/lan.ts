/*
 * Holds the payload schemas for finding, pairing with and sending to other computers on the local
 * network. Before pairing, a computer is named by its address; `forget` and `sendWorkspace` name
 * it by its fingerprint instead.
 */
import { id, none, wholeNumber } from '@qor/core/payloads';
import { trimmedText } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

/** The fingerprint of another computer's certificate. */
const deviceId = z.string().regex(/^[\da-f]{64}$/, 'Invalid device');
const lanAddress = z.ipv4();
/**
 * Port 0 is refused, as it names no port that one can connect to.
 */
const lanPort = wholeNumber(1, 65_535);
/**
 * Shared as a plain object, so that `probe` and `pair` accept the same places; `pair` only adds
 * the code.
 */
const place = { address: lanAddress, port: lanPort.optional() };

export const lan = {
  state: none,
  setVisible: z.strictObject({ visible: z.boolean(), password: trimmedText(8, 64).optional() }),
  newCode: none,
  rename: z.strictObject({ name: trimmedText(1, 60) }),
  setReceive: z.strictObject({ receive: z.boolean() }),
  discover: none,
  scan: none,
  cancelScan: none,
  firewall: none,
  openFirewall: none,
  probe: z.strictObject(place),
  pair: z.strictObject({ ...place, code: trimmedText(6, 64) }),
  answer: z.strictObject({ requestId: id, accept: z.boolean() }),
  forget: z.strictObject({ id: deviceId }),
  sendWorkspace: z.strictObject({ deviceId, workspaceId: id }),
} satisfies NamespaceContract<'lan'>;
