/*
 * Renders the edit button of one document, with a label that says what the click leads to: the
 * template's form again if the document can be remade, otherwise only its details.
 */
import type { DocumentRecord } from '../../../shared/records/documents';
import { uiTexts } from '../../texts/ui-texts';
import { IconButton } from '../../ui/icon-button';
import { type EditableDocument, useDocumentActions } from './use-document-actions';

export function EditDocumentButton({
  document,
}: {
  document: EditableDocument & Pick<DocumentRecord, 'title'>;
}) {
  const { edit } = useDocumentActions();
  const label = document.canRemake ? uiTexts.document.editContent : uiTexts.document.editInfo;
  return <IconButton icon="edit" label={`${label}: ${document.title}`} onClick={() => edit(document)} />;
}
