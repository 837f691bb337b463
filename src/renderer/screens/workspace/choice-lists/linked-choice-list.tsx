/*
 * Previews a shared list as up to eight chips and a line that counts the rest, or as a notice when
 * it has no values. The edit button stands below in either case and leaves the editing to the
 * caller.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Chip } from '../../../ui/chip';

const LIST_PREVIEW_ITEMS = 8;
const texts = uiTexts.template.choice;

/** The first values of the shared list that a field offers. */
export function LinkedChoiceList({ items, onEdit }: { items: readonly string[]; onEdit(): void }) {
  // 20 items give 12 here; with 8 or fewer the line is left out.
  const more = items.length - LIST_PREVIEW_ITEMS;
  return (
    <>
      {items.length > 0 ? (
        <ul className="field-choice-options__values" aria-label={texts.values}>
          {items.slice(0, LIST_PREVIEW_ITEMS).map((item) => (
            <li key={item}>
              <Chip>
                <span className="one-line">{item}</span>
              </Chip>
            </li>
          ))}
          {more > 0 && <li className="muted small">{texts.more(more)}</li>}
        </ul>
      ) : (
        <p className="muted small">{texts.empty}</p>
      )}
      <Button variant="secondary" onClick={onEdit}>
        {texts.edit}
      </Button>
    </>
  );
}
