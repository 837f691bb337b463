/*
 * Builds the about page of the settings from two separate queries. The app card asks for the app
 * info itself and stands outside `QueryView`, so it shows whatever becomes of the other query. The
 * developer's details come from `about.get`; once they are there, they feed the contact card, the
 * legal card and the footer. Contact rows hold display text only: a click sends the kind of
 * contact over IPC, not the text shown.
 */
import { type DeveloperDetails, hasLegalDetails } from '@qor/core/developer';
import { formatDateTime } from '@qor/core/formats';
import type { AboutDeveloper } from '../../../shared/records/app';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { AppMark } from '../../ui/app-mark';
import { Button } from '../../ui/button';
import { Chip } from '../../ui/chip';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import type { IconName } from '../../ui/icons';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { Skeleton } from '../../ui/skeleton';
import { useCopy } from '../../ui/use-copy';
import { FactList } from './fact-list';
import './settings.css';

/**
 * A hyphen anywhere in the version makes it a beta: 1.4.0-rc.1 gives `beta`, 1.4.0 gives `stable`.
 * The result is also the key into `about.channels`, so both names must exist there.
 */
function VersionLine({ version }: { version: string }) {
  const channel = version.includes('-') ? 'beta' : 'stable';
  return (
    <p className="about-app__version">
      {uiTexts.about.version(version)}
      <Chip>{uiTexts.about.channels[channel]}</Chip>
    </p>
  );
}

function AboutAppCard() {
  // Only the version line waits for `info`; name, tagline and summary need no data and are drawn
  // at once.
  const { data: info } = useQuery(() => ipcClient.app.info(), 'info');
  return (
    <Section className="form-card">
      <div className="about-app">
        <AppMark size={64} />
        <div>
          <h2 className="about-app__name">QOR</h2>
          <p className="about-app__tagline">{uiTexts.about.tagline}</p>
          <p>{uiTexts.about.slogan}</p>
          {info && <VersionLine version={info.version} />}
        </div>
      </div>
      <p className="muted">{uiTexts.about.summary}</p>
    </Section>
  );
}

/** `label` names the value: "Email" gives "Sao chép email". */
function CopyValueButton({ value, label }: { value: string; label: string }) {
  // `isCopied` switches icon and label together, so the confirmation is also there for those who
  // hear the label and don't see the icon.
  const { isCopied, copy } = useCopy(value);
  return (
    <IconButton
      icon={isCopied ? 'check' : 'copy'}
      label={isCopied ? uiTexts.common.copied : uiTexts.about.copyValue(label)}
      onClick={copy}
    />
  );
}

interface AboutContactRowProps {
  icon: IconName;
  label: string;
  value: string;
  /** The main process knows the address; the window only says which. */
  action?: { kind: 'email' | 'zalo' | 'website'; text: string };
}

/**
 * Without an `action` the row is plain text: the copy button hangs on it as much as the open
 * button does. That is how the developer's name gets neither.
 */
function AboutContactRow({ icon, label, value, action }: AboutContactRowProps) {
  const run = useAction();
  return (
    <li className="about-contact">
      <span className="about-contact__icon">
        <Icon name={icon} size={18} />
      </span>
      <div className="about-contact__text">
        <p className="muted small">{label}</p>
        <p className="one-line" title={value}>
          {value}
        </p>
      </div>
      {action && (
        <>
          <CopyValueButton value={value} label={label} />
          <Button variant="secondary" onClick={() => run(() => ipcClient.about.open({ kind: action.kind }))}>
            <Icon name="external" />
            {action.text}
          </Button>
        </>
      )}
    </li>
  );
}

const { about } = uiTexts;

/**
 * The name comes first and is kept even when empty; the other rows appear only if they have a
 * value.
 */
function contactRows({ name, email, phone, website }: DeveloperDetails): AboutContactRowProps[] {
  const rows: AboutContactRowProps[] = [
    { icon: 'mail', label: about.email, value: email, action: { kind: 'email', text: about.sendEmail } },
    { icon: 'phone', label: about.phone, value: phone, action: { kind: 'zalo', text: about.openZalo } },
    {
      icon: 'globe',
      label: about.website,
      value: website.replace(/^https:\/\//i, '').replace(/\/$/, ''),
      action: { kind: 'website', text: about.openWebsite },
    },
  ];
  return [{ icon: 'user', label: about.developerName, value: name }, ...rows.filter(({ value }) => value)];
}

/**
 * The icon name serves as React key, so no two contact rows may share an icon. When offline, a
 * null `fetchedAt` selects the text for built-in details; otherwise the time of the saved ones is
 * shown.
 */
function AboutDeveloperCard({ developer, fetchedAt, isOffline }: AboutDeveloper) {
  return (
    <Section title={about.developer} className="form-card">
      <ul>
        {contactRows(developer).map((row) => (
          <AboutContactRow key={row.icon} {...row} />
        ))}
      </ul>
      <p className="muted small">{about.supportHint}</p>
      {isOffline && (
        <p role="status" className="about-offline">
          <Icon name="warning" />
          {fetchedAt === null ? about.builtIn : about.savedAt(formatDateTime(fetchedAt))}
        </p>
      )}
    </Section>
  );
}

/**
 * The order here is the order on screen. `as const` keeps the names literal, so that they can
 * index both `legal` and the label texts.
 */
const LEGAL_FIELDS = Object.freeze(['businessName', 'taxCode', 'address', 'registration'] as const);

/**
 * Each field with a value becomes a pair of label and value; empty ones leave no blank line
 * behind.
 */
function AboutLegalCard({ legal }: Pick<DeveloperDetails, 'legal'>) {
  return (
    <Section title={uiTexts.about.legal}>
      <FactList
        facts={LEGAL_FIELDS.filter((field) => legal[field]).map((field) => [
          uiTexts.about.legalFields[field],
          legal[field],
        ])}
      />
    </Section>
  );
}

export function AboutSettingsTab() {
  // The legal card depends on `hasLegalDetails`, and the footer on `||`: an empty business name
  // falls back to the developer's name, which `??` would not do.
  const details = useQuery(() => ipcClient.about.get(), 'about');
  return (
    <>
      <AboutAppCard />
      <QueryView query={details} skeleton={<Skeleton style={{ height: '16rem' }} />}>
        {({ developer, fetchedAt, isOffline }) => (
          <>
            <AboutDeveloperCard developer={developer} fetchedAt={fetchedAt} isOffline={isOffline} />
            {hasLegalDetails(developer) && <AboutLegalCard legal={developer.legal} />}
            <p className="about-footer">
              {uiTexts.about.footer(new Date().getFullYear(), developer.legal.businessName || developer.name)}
            </p>
          </>
        )}
      </QueryView>
    </>
  );
}
