/*
 * Feeds Firewall made-up PowerShell output through its run option and checks the state it derives
 * from the rules and network profiles, then checks how the administrator's command quotes a path.
 */
import { expect, it } from 'vitest';
import { Firewall } from './firewall';

const printed = (profiles: string[], ...rules: [string, string][]) =>
  JSON.stringify({ profiles, rules: rules.map(([action, profile]) => ({ action, profile })) });

it.each([
  [printed(['Private'], ['Block', 'Public'], ['Allow', 'Private']), 'allowed'],
  [printed(['DomainAuthenticated'], ['Allow', 'Private, Domain']), 'allowed'],
  [printed(['Private', 'Public'], ['Allow', 'Any'], ['Block', 'Public']), 'blocked'],
  [printed(['Public'], ['Allow', 'Domain, Private']), 'unknown'],
  ['\r\n', 'unknown'],
  ['Access is denied', 'unknown'],
])('the firewall that prints %s is %s', async (output, state) => {
  expect(await new Firewall({ platform: 'win32', run: async () => output }).read()).toMatchObject({ state });
});

it("a quote in the program's path stays inside the administrator's command", async () => {
  // The platform decides the state before run would be called, so none is passed, but the command
  // is built on every platform.
  const { state, command } = await new Firewall({
    platform: 'linux',
    program: "C:\\O'Neil’s\\QOR.exe",
  }).read();
  expect([state, command.split('\n')[0]]).toEqual(['unsupported', "$p = 'C:\\O''Neil’’s\\QOR.exe'"]);
});
