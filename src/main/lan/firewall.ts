import { execFile, spawn } from 'node:child_process';
import { win32 } from 'node:path';
import { promisify } from 'node:util';
import type { FirewallState } from '../../shared/records/lan';
import { coalesced } from '../base/pacing';
import { LAN_PORT, LAST_LAN_PORT } from './ports';

const READ_MS = 15_000;

/** The path comes through the environment, so that nothing in it can become part of the script. */
const READ_RULES = [
  "$ErrorActionPreference = 'Stop'",
  '$filters = Get-NetFirewallApplicationFilter -PolicyStore ActiveStore | Where-Object Program -eq $env:QOR_PROGRAM',
  '$all = @($filters | Where-Object { $_ } | Get-NetFirewallRule)',
  "$inbound = $all | Where-Object { [string]$_.Enabled -eq 'True' -and [string]$_.Direction -eq 'Inbound' }",
  '$rules = @(foreach ($rule in $inbound) { @{ action = [string]$rule.Action; profile = [string]$rule.Profile } })',
  '$profiles = @(Get-NetConnectionProfile | ForEach-Object { [string]$_.NetworkCategory })',
  '@{ rules = $rules; profiles = $profiles } | ConvertTo-Json -Compress -Depth 3',
].join('; ');

export interface FirewallRules {
  /** The enabled inbound rules of the program. A profile is "Any", or names joined by commas. */
  rules?: { action: string; profile: string }[];
  /** The category of every connected network. */
  profiles?: string[];
}

interface FirewallOptions {
  program?: string;
  platform?: NodeJS.Platform;
  run?(script: string, env: Record<string, string>): Promise<string>;
}

/** Whether the Windows firewall lets other computers in. It only reads: changing rules is for an administrator. */
export class Firewall {
  readonly #options: Required<FirewallOptions>;
  /** The window asks again at every change of data, and PowerShell takes seconds. */
  readonly #readState = coalesced(() => this.#state());

  constructor(options: FirewallOptions = {}) {
    this.#options = { program: process.execPath, platform: process.platform, run: runPowerShell, ...options };
  }

  async read(): Promise<FirewallState> {
    const { program } = this.#options;
    return { state: await this.#readState(), program, command: adminCommand(program) };
  }

  openSettings(): void {
    if (this.#options.platform !== 'win32') return;
    const page = ['/name', 'Microsoft.WindowsFirewall', '/page', 'pageConfigureApps'];
    spawn(inSystem32('control.exe'), page, { detached: true, stdio: 'ignore' })
      .on('error', () => {})
      .unref();
  }

  async #state(): Promise<FirewallState['state']> {
    const { program, platform, run } = this.#options;
    if (platform !== 'win32') return 'unsupported';
    try {
      const output = await run(READ_RULES, { QOR_PROGRAM: program });
      return judgeFirewall(JSON.parse(output.trim() || '{}'));
    } catch {
      return 'unknown';
    }
  }
}

const inSystem32 = (path: string) => win32.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', path);

async function runPowerShell(script: string, env: Record<string, string>): Promise<string> {
  const { stdout } = await promisify(execFile)(
    inSystem32('WindowsPowerShell\\v1.0\\powershell.exe'),
    ['-NoProfile', '-NonInteractive', '-Command', script],
    { env: { ...process.env, ...env }, windowsHide: true, timeout: READ_MS, encoding: 'utf8' },
  );
  return stdout;
}

const profileOf = (category: string) => (category === 'DomainAuthenticated' ? 'Domain' : category);

/** In Windows a rule that blocks wins over one that allows. */
function judgeFirewall({ rules = [], profiles = [] }: FirewallRules): FirewallState['state'] {
  const active = profiles.map(profileOf);
  const covers = (profile: string) =>
    profile === 'Any' || profile.split(/, */).some((name) => active.includes(name));
  const actions = rules.filter(({ profile }) => covers(profile)).map(({ action }) => action);
  if (actions.includes('Block')) return 'blocked';
  return actions.includes('Allow') ? 'allowed' : 'unknown';
}

/** Replaces every rule of the program by two that open its own ports to the own subnet, and nothing else. */
function adminCommand(program: string): string {
  const common =
    '-Direction Inbound -Program $p -Action Allow -Profile Domain,Private -RemoteAddress LocalSubnet';
  // PowerShell takes the typographic single quotes for quotes as well.
  const quoted = program.replace(/['‘’‚‛]/g, '$&$&');
  return [
    `$p = '${quoted}'`,
    'Get-NetFirewallApplicationFilter | Where-Object Program -eq $p | Get-NetFirewallRule | Remove-NetFirewallRule',
    `New-NetFirewallRule -DisplayName 'QOR (mạng nội bộ, TCP)' ${common} -Protocol TCP -LocalPort ${LAN_PORT}-${LAST_LAN_PORT}`,
    `New-NetFirewallRule -DisplayName 'QOR (mạng nội bộ, UDP)' ${common} -Protocol UDP -LocalPort ${LAN_PORT}`,
  ].join('\n');
}
