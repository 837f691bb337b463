import { afterEach, beforeAll, beforeEach, vi } from 'vitest';

// The same Thursday morning for every test and for what its file works out as it loads: midnight never comes between.
const setClock = () => void vi.setSystemTime(new Date(2026, 2, 12, 9, 30));
setClock();
beforeEach(setClock);
afterEach(() => void vi.useRealTimers());

// A font is fetched when a text first needs it, and then moves what a test is measuring or about to click.
beforeAll(async () => {
  await Promise.all([...document.fonts].map((face) => face.load()));
});
