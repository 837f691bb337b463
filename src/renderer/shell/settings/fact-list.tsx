/*
 * Renders pairs as a definition list; the term doubles as the React key, so terms must be unique
 * within a list.
 */
import { Fragment, type ReactNode } from 'react';
import './settings.css';

/** Terms and their values, side by side. */
export function FactList({ facts }: { facts: readonly (readonly [term: string, value: ReactNode])[] }) {
  return (
    <dl className="fact-list">
      {facts.map(([term, value]) => (
        <Fragment key={term}>
          <dt className="muted">{term}</dt>
          <dd>{value}</dd>
        </Fragment>
      ))}
    </dl>
  );
}
