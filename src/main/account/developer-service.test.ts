/*
 * Checks which developer details the service shows and which links it opens, with canned replies
 * in place of the network. The client itself is real, so its parsing and its errors are tested
 * too. Each call of answering makes a new service over the one shared store, so what one service
 * keeps, the next one reads. The store is emptied after each test.
 */
import { DEFAULT_DEVELOPER } from '@qor/core/developer';
import { afterEach, describe, expect, it } from 'vitest';
import { AppStateStore } from '../database/app-state-store';
import { openTestDatabase } from '../database/test-database';
import { AccountClient } from './account-client';
import { accountClient } from './account-source';
import { DeveloperService } from './developer-service';

const db = openTestDatabase();
const stateStore = new AppStateStore(db);
afterEach(() => db.exec('DELETE FROM app_state'));

const answering = (answer: () => Response | Promise<Response>) =>
  new DeveloperService({
    stateStore,
    client: new AccountClient('https://maker.example/', async () => answer()),
    now: () => 5,
  });
/**
 * The plain http website is there to be dropped: the tests expect it to be read as empty and to
 * open nothing.
 */
const published = {
  ...DEFAULT_DEVELOPER,
  name: 'Nhà làm QOR',
  phone: '+84 901 234 567',
  website: 'http://plain.example',
};

describe('the developer details', () => {
  it('keeps the last good answer through every kind of bad one', async () => {
    const good = await answering(() => Response.json(published)).about();
    expect(good).toMatchObject({
      developer: { name: 'Nhà làm QOR', website: '' },
      fetchedAt: 5,
      isOffline: false,
    });
    // In turn: a page that is not JSON, JSON of the wrong shape, an error status and a failed
    // request.
    for (const bad of [
      () => new Response('<html>proxy</html>'),
      () => Response.json([published]),
      () => new Response(null, { status: 503 }),
      () => Promise.reject(new TypeError('no network')),
    ]) {
      expect(await answering(bad).about()).toEqual({ ...good, isOffline: true });
    }
  });

  it('opens only addresses made from the details', async () => {
    const service = answering(() => Response.json(published));
    await service.about();
    // "+84 901 234 567" is stripped to 84901234567, and its leading 84 then becomes 0.
    expect(service.linkFor('zalo')).toMatch(/\/0901234567$/);
    expect(() => service.linkFor('website')).toThrow('No website to open');
  });

  // The second phone is not empty but holds no digit, so nothing is left to make a link of.
  it.each([
    ['email', { email: '' }],
    ['zalo', { phone: '+ - . - .' }],
  ] as const)('has no %s to open with %o', async (kind, details) => {
    const service = answering(() => Response.json({ ...published, ...details }));
    await service.about();
    expect(() => service.linkFor(kind)).toThrow(`No ${kind} to open`);
  });

  it.each([
    ['http://127.0.0.1:9', false, true],
    ['http://maker.example', false, false],
    ['https://maker.example', false, true],
    ['no address', false, false],
  ])('a development build given %s has a client: %s', (developmentAddress, isPackaged, hasClient) => {
    expect(accountClient({ isPackaged, developmentAddress, logError: () => {} }) !== null).toBe(hasClient);
  });
});
