/*
 * Shows the app's mark, name and slogan, with the version below them as soon as the info query has
 * answered.
 */
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { AppMark } from '../../../ui/app-mark';
import { Chip } from '../../../ui/chip';
import { Section } from '../../../ui/section';
import './about-app-card.css';

/**
 * A hyphen anywhere in the version selects the beta chip: 2.0.0-beta.1 is `beta`, 2.0.0 is
 * `stable`.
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

export function AboutAppCard() {
  // `info` is empty until the answer comes, hence the check before `VersionLine`, which needs a
  // string to search.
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
