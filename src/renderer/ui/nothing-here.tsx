import { uiTexts } from '../texts/ui-texts';

/** Stands in for a screen that isn't there yet. */
export function NothingHere({ title }: { title?: string }) {
  return (
    <>
      {title && <h1>{title}</h1>}
      <p className="muted">{uiTexts.common.nothingHere}</p>
    </>
  );
}
