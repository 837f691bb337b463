/*
 * Lists the developer's contacts and, when offline, says how old they are.
 */
import type { DeveloperDetails } from '@qor/core/developer';
import { formatDateTime } from '@qor/core/formats';
import type { AboutDeveloper } from '../../../../shared/records/app';
import { uiTexts } from '../../../texts/ui-texts';
import { Icon } from '../../../ui/icon';
import { Section } from '../../../ui/section';
import { AboutContactRow, type AboutContactRowProps } from './about-contact-row';
import './about-developer-card.css';

const { about } = uiTexts;

/**
 * The name row is always there and always first; the rest need a value.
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
 * `row.icon` is the React key, so icons must stay unique among the rows. A null `fetchedAt` means
 * there is no time to format, and the text for built-in details takes its place.
 */
export function AboutDeveloperCard({ developer, fetchedAt, isOffline }: AboutDeveloper) {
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
