/*
 * Checks when the function built by createUnsavedQuestion lets the program end. Each test passes
 * in stubs for the message box, the services and the form check, then calls the function and looks
 * at its answers. In the stubbed dialogs 0 is the button for staying and 1 the one for leaving.
 */
import { expect, it, vi } from 'vitest';
import type { SessionServices } from './session-services';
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
  // The yes just given is remembered, so this call shows no dialog and the count stays at two.
  expect(await mayLoseUnsaved()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(2);
});

it('ends at the second try where nobody can be asked', async () => {
  const mayLoseUnsaved = createUnsavedQuestion({
    messages: { ask: () => Promise.reject(new Error('no dialogs')), showError: async () => {} },
    services: () => null,
    hasUnsentForm: async () => true,
    bringForward: async () => {},
  });
  // The array awaits its elements in turn: the first rejection counts as staying and is
  // remembered, the second then counts as leaving.
  expect([await mayLoseUnsaved(), await mayLoseUnsaved()]).toEqual([false, true]);
});

it('asks for a half-filled form too when a design is given up', async () => {
  // Leaves at the first question, about the design, and stays at the second, about the form.
  const ask = vi.fn(async () => 0).mockResolvedValueOnce(1);
  const mayLoseUnsaved = createUnsavedQuestion({
    messages: { ask, showError: async () => {} },
    services: () => ({ templates: { hasUnsaved: true }, documentFiles: {} }) as SessionServices,
    hasUnsentForm: async () => true,
    bringForward: async () => {},
  });
  // The second call joins the question still pending from the first, so two dialogs appear in
  // total, not four.
  expect(await Promise.all([mayLoseUnsaved(), mayLoseUnsaved()])).toEqual([false, false]);
  expect(ask).toHaveBeenCalledTimes(2);
});

it('asks while papers are being taken over', async () => {
  const ask = vi.fn(async () => 0);
  const services = { templates: {}, reportTemplates: {}, documentFiles: { isImporting: true } };
  const mayLoseUnsaved = createUnsavedQuestion({
    messages: { ask, showError: async () => {} },
    services: () => services as SessionServices,
    hasUnsentForm: async () => false,
    bringForward: async () => {},
  });
  expect(await mayLoseUnsaved()).toBe(false);
  services.documentFiles.isImporting = false;
  expect(await mayLoseUnsaved()).toBe(true);
  expect(ask).toHaveBeenCalledTimes(1);
});
