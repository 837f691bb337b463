/*
 * Shows this computer's part of the local network settings: its name, whether others can see it,
 * and what the firewall says about it. The LanState passed in decides what appears, so a press of
 * a button here sends a request through ipcClient.lan and does not change that state itself. While
 * the device is not visible a form offers to turn visibility on; once it is, the code or password
 * notice with its countdown takes the form's place. The firewall notice fetches its own answer and
 * stands outside that switch.
 */
import { type FormEvent, useState } from 'react';
import type { LanState } from '../../../../shared/records/lan';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { FormError } from '../../../ui/form-error';
import { Icon } from '../../../ui/icon';
import { PasswordField } from '../../../ui/password-field';
import { Section } from '../../../ui/section';
import { useCopy } from '../../../ui/use-copy';
import { formatMinutesSeconds, useCountdown } from './countdown';
import { formatPlace } from './device-lists';

const texts = uiTexts.devices;
/**
 * Counted on the trimmed password, since that is what gets sent.
 */
const MIN_PASSWORD = 8;

/**
 * The firewall notice is a sibling of the visibility panel, so a blocked firewall is reported even
 * before visibility is turned on.
 */
export function LanThisDeviceCard({ state }: { state: LanState }) {
  const run = useAction();
  return (
    <Section title={texts.thisDevice} className="form-card">
      <Field label={texts.name} hint={texts.nameHint}>
        <CommitInput
          required
          maxLength={60}
          value={state.self.name}
          onCommit={(name) => run(() => ipcClient.lan.rename({ name }))}
        />
      </Field>
      <LanVisibilityPanel state={state} />
      <FirewallNotice isListening={state.isListening} port={state.self.port} ports={state.ports} />
    </Section>
  );
}

/**
 * Switches between the form and the visible state on isVisible alone. What was typed into the form
 * lives in TurnOnForm and is gone once that is unmounted.
 */
function LanVisibilityPanel({ state }: { state: LanState }) {
  if (!state.isVisible) return <TurnOnForm />;
  const { self, usesPassword } = state;
  // With no addresses the whole address line is left out. Each address is joined with the same
  // port, and the attempts warning picks its text by whether a password or a code is in use.
  return (
    <>
      <PairingSecret state={state} />
      {self.addresses.length > 0 && (
        <p>
          <span className="muted">{texts.ownAddress}</span>{' '}
          <span className="devices__copyable figures">
            {self.addresses.map((address) => formatPlace({ address, port: self.port })).join(', ')}
          </span>
        </p>
      )}
      {!state.isDiscoverable && <p className="devices__warning">{texts.notDiscoverable}</p>}
      {state.warning === 'attempts' && (
        <FormError error={usesPassword ? texts.tooManyPasswords : texts.tooManyCodes} />
      )}
    </>
  );
}

function TurnOnForm() {
  const run = useAction();
  // Unticking the box hides the password field but keeps the typed text, so ticking it again
  // brings the text back.
  const [usesPassword, setUsesPassword] = useState(false);
  const [typed, setTyped] = useState('');
  // The other computer trims what is typed there, so a blank at either end could never be entered.
  const password = typed.trim();

  function submit(event: FormEvent): void {
    // Keeps the browser from submitting the form natively, which would load the page anew.
    event.preventDefault();
    // Spreading false adds nothing, so without the tick the request has no password key at all,
    // even if something was typed earlier.
    void run(() => ipcClient.lan.setVisible({ visible: true, ...(usesPassword && { password }) }));
  }

  // The field's minLength sees the raw text, while the button checks the trimmed one: six letters
  // with two blanks around them are 8 characters typed but 6 counted, so the button stays
  // disabled.
  return (
    <form className="form-card" onSubmit={submit}>
      <p>{texts.visibleHint}</p>
      <Checkbox
        label={texts.usePassword}
        hint={texts.usePasswordHint}
        checked={usesPassword}
        onChange={({ target }) => setUsesPassword(target.checked)}
      />
      {usesPassword && (
        <div className="form-card__choice">
          <PasswordField
            label={texts.password}
            autoComplete="new-password"
            minLength={MIN_PASSWORD}
            maxLength={64}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
        </div>
      )}
      <Button type="submit" disabled={usesPassword && password.length < MIN_PASSWORD}>
        <Icon name="eye" />
        {texts.turnOn}
      </Button>
    </form>
  );
}

/**
 * A null code means there are no digits to show, so the text about the password in use replaces
 * them and the button for a new code is left out.
 */
function PairingSecret({ state: { code, usesPassword, visibleUntil } }: { state: LanState }) {
  const run = useAction();
  const secondsLeft = useCountdown(visibleUntil);
  // The digits are split after the third for reading, so 123456 appears as 123 456. The img role
  // with its label gives screen readers one text for the code instead of the split halves.
  return (
    <div className="devices__secret">
      <div>
        <p>{usesPassword ? texts.passwordOn : texts.codeLabel}</p>
        {code === null ? (
          <p className="devices__strong">{texts.passwordInUse}</p>
        ) : (
          <p role="img" aria-label={texts.codeOf(code)} className="devices__digits">
            {code.slice(0, 3)} {code.slice(3)}
          </p>
        )}
        <p className="small figures">{texts.closesIn(formatMinutesSeconds(secondsLeft))}</p>
      </div>
      <div className="form-card__buttons">
        {code !== null && (
          <Button variant="secondary" onClick={() => run(() => ipcClient.lan.newCode())}>
            <Icon name="redo" />
            {texts.newCode}
          </Button>
        )}
        <Button variant="secondary" onClick={() => run(() => ipcClient.lan.setVisible({ visible: false }))}>
          <Icon name="eye-off" />
          {texts.turnOff}
        </Button>
      </div>
    </div>
  );
}

/**
 * Picks one of four outcomes from the firewall's answer: allowed, unknown, blocked, or nothing at
 * all. The last also covers the time before an answer has arrived.
 */
function FirewallNotice({
  isListening,
  port,
  ports,
}: { port: number } & Pick<LanState, 'isListening' | 'ports'>) {
  const run = useAction();
  // Windows asks its question when the program first listens, and the answer becomes a rule.
  const { data: firewall, reload } = useQuery(() => ipcClient.lan.firewall(), `lan-firewall:${isListening}`);
  // Both ends of the range are allowed: with ports 5000 to 5010, port 5010 gives no note and 5011
  // does. While nothing is listening this is false, which React renders as nothing.
  const portNote = isListening && (port < ports.first || port > ports.last) && (
    <p className="devices__warning">{texts.firewallPortOutside(port, ports.first, ports.last)}</p>
  );

  if (firewall?.state === 'allowed') {
    return (
      <>
        <p className="devices__line devices__good">
          <Icon name="check" />
          {texts.firewallAllowed}
        </p>
        {portNote}
      </>
    );
  }
  // An unknown state is worth a message only while the program listens; otherwise it falls through
  // to the null below.
  if (firewall?.state === 'unknown' && isListening) {
    return (
      <>
        <p className="muted">{texts.firewallUnknown}</p>
        {portNote}
        <FirewallAdminCommand command={firewall.command} />
      </>
    );
  }
  // After this line the type is narrowed to the blocked state, which is what makes
  // firewall.command available below.
  if (firewall?.state !== 'blocked') return null;
  // Opening the firewall and checking again are separate steps: the first button only sends the
  // request, and reload asks for the state anew.
  return (
    <div role="alert" className="devices__blocked form-card">
      <p className="devices__line devices__strong devices__bad">
        <Icon name="warning" />
        {texts.firewallBlocked}
      </p>
      <p>{texts.firewallBlockedWhy}</p>
      <p>{texts.firewallBlockedWorkaround}</p>
      <div className="form-card__buttons">
        <Button variant="secondary" onClick={() => run(() => ipcClient.lan.openFirewall())}>
          {texts.firewallOpen}
        </Button>
        <Button variant="secondary" onClick={reload}>
          <Icon name="redo" />
          {texts.firewallCheck}
        </Button>
      </div>
      <FirewallAdminCommand command={firewall.command} />
    </div>
  );
}

/**
 * Keeps the command folded away in a details element. The text shown and the text handed to
 * useCopy are the same string.
 */
function FirewallAdminCommand({ command }: { command: string }) {
  const { isCopied, copy } = useCopy(command);
  return (
    <details className="devices__admin form-card">
      <summary>{texts.firewallAdmin}</summary>
      <p>{texts.firewallAdminHint}</p>
      <figure aria-label={texts.firewallCommand}>
        <pre className="devices__copyable">{command}</pre>
      </figure>
      <Button variant="secondary" onClick={copy}>
        <Icon name={isCopied ? 'check' : 'copy'} />
        {isCopied ? uiTexts.common.copied : uiTexts.common.copy}
      </Button>
    </details>
  );
}
