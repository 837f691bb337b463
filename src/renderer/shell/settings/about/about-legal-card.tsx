/*
 * Lists the developer's legal details that have a value, each beside its label.
 */
import type { DeveloperDetails } from '@qor/core/developer';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { FactList } from '../fact-list';

/**
 * Sets the order on screen; a name added here needs a label in `legalFields` too.
 */
const LEGAL_FIELDS = Object.freeze(['businessName', 'taxCode', 'address', 'registration'] as const);

export function AboutLegalCard({ legal }: Pick<DeveloperDetails, 'legal'>) {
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
