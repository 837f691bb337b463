/*
 * Draws the templates it is given as a table that can be sorted or as a grid of cards, a page at a
 * time. Rows and cards take the readiness of their template from one shared rule and use the same
 * type select, state select and actions. The lists don't hold copies of the templates: a change of
 * type is sent to the main process, and what is shown follows the records handed in. Sort order
 * and open dialogs are local state.
 */
import { formatDateTime } from '@qor/core/formats';
import { memo, useState } from 'react';
import { useNavigate } from 'react-router';
import type { TemplateListItem } from '../../../../shared/records/templates';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { ButtonLink } from '../../../ui/button';
import { Chip } from '../../../ui/chip';
import { ColorDot } from '../../../ui/color-dot';
import { Icon } from '../../../ui/icon';
import { SavedSelect } from '../../../ui/saved-select';
import { DocumentTypeOptions } from '../../documents/document-fields';
import { FileKindBadge } from '../../shared/file-kind-badge';
import { LoadMoreButton, useShowMore } from '../../shared/load-more';
import { MoreMenu } from '../../shared/more-menu';
import { SortableHeader } from '../../shared/sortable-header';
import { TemplateStateSelect, useTemplateActions } from '../template-actions';
import { SaveTemplateFileDialog, TemplateDocumentsDialog } from '../template-dialogs';
import { sortTemplates, type TemplateSort, templateReadiness } from './template-filters';

/** The document templates of the library, as the rows of a table or as cards. */

const texts = uiTexts.template;

const PAGE_SIZE = 40;

export type DocumentTypes = WorkspaceDetails['documentTypes'];

interface ItemProps {
  template: TemplateListItem;
  types: DocumentTypes;
  /** The path of the library. */
  base: string;
}

/**
 * A list takes what an item takes, with many templates in place of one. The rest of its props can
 * therefore be spread into the items as they are.
 */
type ListProps = Omit<ItemProps, 'template'> & { templates: readonly TemplateListItem[] };

export function TemplateTable({ templates, ...shared }: ListProps) {
  const { columns } = texts;
  const [sort, setSort] = useState<TemplateSort>({ key: 'name', isAscending: true });
  // The whole list is sorted before it is cut to a page, so the first page holds the first
  // templates of all, not a sorted piece of the incoming order.
  const { shown, hasMore, more } = useShowMore(sortTemplates(templates, sort), PAGE_SIZE);
  // The key picks the column's text, its class and its comparison at once, so these must share
  // their names. A click on another column starts ascending, and a click on the current one turns
  // the order round: from name ascending, clicking name gives descending, clicking it again gives
  // ascending, and clicking type then sorts by type ascending.
  const sortable = (key: TemplateSort['key']) => (
    <SortableHeader
      name={columns[key]}
      sortKey={key}
      look={`template-table__${key}`}
      sort={sort}
      onSort={() => setSort({ key, isAscending: key !== sort.key || !sort.isAscending })}
    />
  );
  return (
    <div>
      <table className="template-table" aria-label={texts.title}>
        <thead>
          <tr>
            {sortable('name')}
            {sortable('type')}
            <th className="template-table__state">{columns.state}</th>
            <th className="template-table__fields">{columns.fields}</th>
            {sortable('documents')}
            {sortable('updated')}
            <th className="template-table__actions">
              <span className="visually-hidden">{columns.actions}</span>
            </th>
          </tr>
        </thead>
        <tbody>
          {shown.map((template) => (
            <TemplateRow key={template.id} template={template} {...shared} />
          ))}
        </tbody>
      </table>
      {hasMore && <LoadMoreButton onMore={more} />}
    </div>
  );
}

/**
 * Sorting moves the same template objects about, so with memo and the id as key a row is redrawn
 * when its template, the types or the base changes, not on every sort.
 */
const TemplateRow = memo(function TemplateRow({ template, types, base }: ItemProps) {
  // The kind badge works from a file name, which is put together below from the template's name
  // and its format.
  const { name, fieldCount, documentCount, updatedAt } = template;
  // Also written to the row as data-state, so that styles can tell the states apart.
  const state = templateReadiness(template);
  return (
    <tr data-state={state}>
      <td>
        <div className="template-name">
          <FileKindBadge fileName={`${name}.${template.format}`} isSmall />
          <strong className="few-lines" title={name}>
            {name}
          </strong>
          {state === 'unfinished' && <span className="template-name__unfinished">{texts.notReady}</span>}
        </div>
      </td>
      <td>
        <TemplateTypeSelect template={template} types={types} />
      </td>
      <td>
        <TemplateStateSelect template={template} aria-label={texts.stateOf(name)} />
      </td>
      <td className="template-table__fields">{fieldCount}</td>
      <td className="template-table__documents">{documentCount}</td>
      <td className="template-table__updated muted">{formatDateTime(updatedAt)}</td>
      <td>
        <TemplateRowActions template={template} base={base} />
      </td>
    </tr>
  );
});

export function TemplateCardGrid({ templates, ...shared }: ListProps) {
  // Cards have no headers to sort by, so they keep the order in which the templates are handed in.
  const { shown, hasMore, more } = useShowMore(templates, PAGE_SIZE);
  return (
    <div>
      <ul className="template-cards">
        {shown.map((template) => (
          <TemplateCard key={template.id} template={template} {...shared} />
        ))}
      </ul>
      {hasMore && <LoadMoreButton onMore={more} />}
    </div>
  );
}

/**
 * Documents are mentioned when there are some: with 3 fields and no documents the text is the
 * field count alone, without the dot.
 */
function templateSubtitle({ fieldCount, documentCount }: TemplateListItem): string {
  const fields = texts.fieldCount(fieldCount);
  return documentCount > 0 ? `${fields} · ${texts.documentCount(documentCount)}` : fields;
}

/**
 * The colour dot is left out for a template without a type colour, and the notice is for
 * unfinished templates, not for stopped ones.
 */
const TemplateCard = memo(function TemplateCard({ template, types, base }: ItemProps) {
  const { name, typeColor } = template;
  const state = templateReadiness(template);
  return (
    <li className="template-card" aria-label={name} data-state={state}>
      <div className="template-card__row">
        <div className="template-name">
          <FileKindBadge fileName={`${name}.${template.format}`} />
          <strong className="few-lines" title={name}>
            {name}
          </strong>
          <span className="muted small">{templateSubtitle(template)}</span>
        </div>
        {state === 'unfinished' && <Chip color="amber">{texts.notReady}</Chip>}
      </div>
      <div className="template-card__row">
        {typeColor && <ColorDot color={typeColor} />}
        <TemplateTypeSelect template={template} types={types} />
        <TemplateStateSelect template={template} aria-label={texts.stateOf(name)} />
      </div>
      <TemplateRowActions template={template} base={base} />
    </li>
  );
});

/**
 * A select deals in texts, so an empty text stands for no type. It is turned to null on the way to
 * the main process, and null is turned to an empty text on the way back.
 */
function TemplateTypeSelect({ template: { id, name, typeId }, types }: Omit<ItemProps, 'base'>) {
  const save = useSave();
  return (
    <SavedSelect
      aria-label={texts.typeOf(name)}
      value={typeId ?? ''}
      onChange={(chosen) => save(() => ipcClient.templates.update({ id, typeId: chosen || null }))}
    >
      <DocumentTypeOptions types={types} />
    </SavedSelect>
  );
}

/**
 * What is offered depends on the template. Making one document or a batch needs the ready state,
 * and the list of made documents needs at least one of them. Designing, duplicating, saving the
 * file and deleting are offered in every state, a stopped template included.
 */
function TemplateRowActions({ template, base }: Omit<ItemProps, 'types'>) {
  const navigate = useNavigate();
  const { duplicate, remove } = useTemplateActions(base);
  // One value for both dialogs means that at most one of them is open, and null closes it.
  const [dialog, setDialog] = useState<'made' | 'saveAs' | null>(null);
  // An unfinished template gets its main button on the way to completing it; in the other states
  // that button is secondary.
  const state = templateReadiness(template);
  // The template's own address opens its design, and the pages for one document and for a batch
  // lie beneath it.
  const path = `${base}/${template.id}`;
  return (
    <>
      <div className="template-actions">
        {state === 'ready' && (
          <ButtonLink to={`${path}/new`}>
            <Icon name="plus" />
            {texts.use}
          </ButtonLink>
        )}
        <ButtonLink to={path} variant={state === 'unfinished' ? 'primary' : 'secondary'}>
          {state === 'unfinished' ? texts.complete : texts.design}
        </ButtonLink>
        <MoreMenu
          label={texts.moreOf(template.name)}
          items={[
            { label: texts.duplicate, icon: 'copy', onSelect: () => duplicate(template) },
            state === 'ready' && {
              label: texts.batch.title,
              icon: 'grid',
              // The batch has a page of its own, so this leaves the library, while the two dialogs
              // open over it.
              onSelect: () => navigate(`${path}/batch`),
            },
            template.documentCount > 0 && {
              label: texts.made,
              icon: 'history',
              onSelect: () => setDialog('made'),
            },
            { label: texts.saveAs, icon: 'download', onSelect: () => setDialog('saveAs') },
            { label: texts.delete, icon: 'trash', isDanger: true, onSelect: () => remove(template) },
          ]}
        />
      </div>
      {dialog === 'made' && <TemplateDocumentsDialog template={template} onClose={() => setDialog(null)} />}
      {dialog === 'saveAs' && <SaveTemplateFileDialog template={template} onClose={() => setDialog(null)} />}
    </>
  );
}
