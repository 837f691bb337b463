/*
 * Asks the update server which version, if any, this installation should get. The channels for the
 * current version are read one after another, and a manifest must pass readManifest before its
 * version is compared. Network failures become offline errors, and any error ends the whole search
 * rather than skipping the channel.
 */
import { createHash } from 'node:crypto';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { type Expected, MANIFEST_PATHS, readManifest, type UpdateManifest } from './manifest';
import type { UpdateSource } from './update-source';
import { channelsFor, isNewer, type UpdateChannel } from './versions';

const MANIFEST_TIMEOUT_MS = 15_000;

export type Fetch = typeof globalThis.fetch;

export const causeOf = (error: unknown): string => (error instanceof Error ? error.name : String(error));

export function offline(message: string, details: Record<string, unknown>): DomainError {
  return new DomainError(ErrorCode.UPDATE_OFFLINE, message, details);
}

/** A number from 0 to 99 that stays the same for one version on one installation. */
function rolloutBucket(installId: string, version: string): number {
  // The version is part of the hash, so the draw is made anew for each release and the same
  // installations are not first every time.
  return createHash('sha256').update(`${installId}:${version}`).digest().readUInt32BE(0) % 100;
}

export interface ServerOptions {
  source: UpdateSource;
  fetch: Fetch;
  system: Omit<Expected, 'channel'>;
}

/** The manifest of a channel, or null when nothing was released there yet. */
async function fetchManifest(
  { source, fetch, system }: ServerOptions,
  channel: UpdateChannel,
): Promise<UpdateManifest | null> {
  let response: Response;
  let body: string;
  try {
    response = await fetch(`${source.baseUrl}/${MANIFEST_PATHS[channel]}`, {
      headers: { 'cache-control': 'no-cache' },
      signal: AbortSignal.timeout(MANIFEST_TIMEOUT_MS),
    });
    // Read inside the try, so that a connection lost in the middle of the body counts as offline
    // too.
    body = response.ok ? await response.text() : '';
  } catch (error) {
    throw offline('The update server cannot be reached', { cause: causeOf(error) });
  }
  // Some storage servers answer 403 instead of 404 for a file that does not exist.
  if (response.status === 404 || response.status === 403) return null;
  if (!response.ok) throw offline('The update server answered with an error', { status: response.status });
  return readManifest(body, { publicKeys: source.publicKeys, expected: { ...system, channel } });
}

/** The newest version that this installation is offered. */
export async function findUpdate(
  options: ServerOptions,
  { currentVersion, installId }: { currentVersion: string; installId: string },
): Promise<UpdateManifest | null> {
  let newest: UpdateManifest | null = null;
  for (const channel of channelsFor(currentVersion)) {
    const manifest = await fetchManifest(options, channel);
    // Measured against the best version so far, so a later channel wins only with a strictly newer
    // one.
    if (!manifest || !isNewer(manifest.version, newest?.version ?? currentVersion)) continue;
    // At a rollout of 25, buckets 0 to 24 are offered the version and 25 is not; 0 reaches nobody
    // and 100 everybody.
    if (rolloutBucket(installId, manifest.version) < manifest.rollout) newest = manifest;
  }
  return newest;
}
