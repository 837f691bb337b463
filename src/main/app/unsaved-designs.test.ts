import { expect, it, vi } from 'vitest';
import { createUnsavedQuestion } from './unsaved-designs';

it('asks before a half-filled form is lost, and once more only when somebody stayed', async () => {
  const ask = vi.fn(async () => 0);
  const mayLoseUnsaved = createUnsavedQuestion({
    messages: { ask, showError: async () => {} },
    services: () => null,
    hasUnsentForm: async () => true,
    bringForward: async () => {},
  });
  expect(await mayLoseUnsaved()).toBe(false);
  ask.mockResolvedValue(1);
  expect(await mayLoseUnsaved()).toBe(true);
  expect(await mayLoseUnsaved()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});
