import type { NamedStatus } from '@qor/core/document-steps';
import { DOCUMENT_STATUSES, type DocumentStatus, MAX_NUMBER_LENGTH } from '@qor/core/documents';
import type { ComponentProps } from 'react';
import type { DocumentTypeRecord } from '../../../shared/records/workspaces';
import { uiTexts } from '../../texts/ui-texts';
import { SavedSelect } from '../../ui/saved-select';

/** The attributes of the inputs for a document's short texts. */
export const DOCUMENT_TEXT_FIELDS = Object.freeze({
  number: { maxLength: MAX_NUMBER_LENGTH, placeholder: uiTexts.document.numberPlaceholder },
  location: { maxLength: 200, placeholder: uiTexts.document.locationPlaceholder },
  people: { maxLength: 500, placeholder: uiTexts.document.peoplePlaceholder },
});

/** The choices of a select for the type; "" is none. */
export function DocumentTypeOptions({ types }: { types: readonly DocumentTypeRecord[] }) {
  return [{ id: '', name: uiTexts.document.untyped }, ...types].map(({ id, name }) => (
    <option key={id} value={id}>
      {name}
    </option>
  ));
}

/** A named status brings its fixed one along, and a fixed one takes the name away. */
export type StatusChoice = { status: DocumentStatus } | { customStatusId: string };

interface DocumentStatusSelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  value: { status: DocumentStatus; customStatusId?: string | null };
  ownStatuses?: readonly NamedStatus[];
  /** A promise gives nothing when the choice was refused, as useAction does. */
  onChange(choice: StatusChoice): unknown;
}

const OWN = 'own:';
const FIXED = 'fixed:';

function choiceOf(option: string): StatusChoice {
  if (option.startsWith(OWN)) return { customStatusId: option.slice(OWN.length) };
  return { status: option.slice(FIXED.length) as DocumentStatus };
}

export function DocumentStatusSelect({
  value: { status, customStatusId },
  ownStatuses = [],
  onChange,
  ...rest
}: DocumentStatusSelectProps) {
  const fixed = DOCUMENT_STATUSES.map((choice) => (
    <option key={choice} value={FIXED + choice}>
      {uiTexts.document.statuses[choice]}
    </option>
  ));
  // A name that the workspace no longer has would make the select show its first choice.
  const isNamed = ownStatuses.some(({ id }) => id === customStatusId);
  return (
    <SavedSelect
      value={isNamed ? OWN + customStatusId : FIXED + status}
      onChange={(option) => onChange(choiceOf(option))}
      {...rest}
    >
      {ownStatuses.length === 0 ? (
        fixed
      ) : (
        <>
          <optgroup label={uiTexts.document.ownStatuses}>
            {ownStatuses.map(({ id, name }) => (
              <option key={id} value={OWN + id}>
                {name}
              </option>
            ))}
          </optgroup>
          <optgroup label={uiTexts.document.fixedStatuses}>{fixed}</optgroup>
        </>
      )}
    </SavedSelect>
  );
}
