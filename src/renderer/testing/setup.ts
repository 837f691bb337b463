import { beforeAll } from 'vitest';

// A font is fetched when a text first needs it, and then moves what a test is measuring or about to click.
beforeAll(async () => {
  await Promise.all([...document.fonts].map((face) => face.load()));
});
