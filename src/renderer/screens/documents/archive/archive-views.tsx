/*
 * Shows the same documents in three ways: as a list by month, as a sortable table and as a grid of
 * cards. The views get their items ready and keep no state of their own; a click on a table header
 * only reports the next order through onSort. The table and the grid each fetch the document
 * actions once and pass them to memoized items, which open, edit or remove a document through
 * them.
 */
import { monthOf } from '@qor/core/dates';
import type { DocumentSort } from '@qor/core/documents';
import { formatDay, formatMonth } from '@qor/core/formats';
import { grouped } from '@qor/core/item-lists';
import { memo } from 'react';
import type { DocumentRecord } from '../../../../shared/records/documents';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { FileKindBadge } from '../../shared/file-kind-badge';
import { ListGroup } from '../../shared/list-group';
import { MoreMenu } from '../../shared/more-menu';
import { SortableHeader } from '../../shared/sortable-header';
import {
  DocumentFileCount,
  DocumentRow,
  DocumentStatusChip,
  DocumentType,
  EditDocumentButton,
  ExpiryBadge,
} from '../document-row';
import { type DocumentActions, useDocumentActions } from '../use-document-actions';
import { type DocumentOrder, nextDocumentSort } from './archive-query';

const texts = uiTexts.document;

interface ViewProps {
  items: readonly DocumentRecord[];
  showWorkspace: boolean;
}

interface ItemProps {
  document: DocumentRecord;
  showWorkspace: boolean;
  /**
   * Handed down from the table or the grid, so that the items don't each call the hook. The memo
   * of an item helps only as long as this object stays the same between renders.
   */
  actions: DocumentActions;
}

const groupDocumentsByMonth = (items: readonly DocumentRecord[]) =>
  grouped(items, ({ documentDate }) => monthOf(documentDate));

/**
 * The month serves as the key of its group, so each month must come out of the grouping once.
 */
export function DocumentMonthList({ items, showWorkspace }: ViewProps) {
  return groupDocumentsByMonth(items).map(([month, documents]) => (
    <ListGroup key={month} title={formatMonth(month)}>
      {documents.map((document) => (
        <DocumentRow key={document.id} document={document} showWorkspace={showWorkspace} canEdit />
      ))}
    </ListGroup>
  ));
}

/**
 * The name picks the header text and the CSS class; the sort key is what the query understands.
 * They can differ: documentDate is sorted as date. Null stands for a column that has no order.
 */
type TableColumn = readonly [name: keyof typeof texts.listColumns, sortKey: DocumentSort | null];

/**
 * The cells in DocumentTableRow are written out by hand in this same order. A column added or
 * moved here must be added or moved there too, or values end up under the wrong header.
 */
const TABLE_COLUMNS: readonly TableColumn[] = [
  ['title', 'title'],
  ['number', 'number'],
  ['type', 'type'],
  ['status', 'status'],
  ['documentDate', 'date'],
  ['people', null],
];

function documentTableColumns(showWorkspace: boolean): readonly TableColumn[] {
  // The workspace goes last, before the actions, just where the row puts its cell. Both places
  // depend on the same flag and must agree.
  return showWorkspace ? [...TABLE_COLUMNS, ['workspace', null]] : TABLE_COLUMNS;
}

/** The style sheet gives each column its width, and the width of the window from which it is shown. */
const columnLook = (name: TableColumn[0] | 'actions') => `document-table__${name}`;

/**
 * The caller owns the order. The table shows the items as they come and doesn't sort them itself.
 */
interface Sorting {
  sort: DocumentOrder;
  onSort(sort: DocumentOrder): void;
}

/**
 * The header passes on only its key, and nextDocumentSort makes the order of it. From date
 * descending, a click on the date gives date ascending, and a click on the title gives title
 * ascending.
 */
export function DocumentTable({ items, showWorkspace, ...sorting }: ViewProps & Sorting) {
  const actions = useDocumentActions();
  return (
    <div className="document-table">
      <table aria-label={texts.title}>
        <thead>
          <tr>
            {documentTableColumns(showWorkspace).map(([name, sortKey]) => (
              <SortableHeader
                key={name}
                name={texts.listColumns[name]}
                sortKey={sortKey}
                look={columnLook(name)}
                sort={sorting.sort}
                onSort={(key) => sorting.onSort(nextDocumentSort(sorting.sort, key))}
              />
            ))}
            <th scope="col" className={columnLook('actions')}>
              <span className="visually-hidden">{uiTexts.template.columns.actions}</span>
            </th>
          </tr>
        </thead>
        <tbody>
          {items.map((document) => (
            <DocumentTableRow
              key={document.id}
              document={document}
              showWorkspace={showWorkspace}
              actions={actions}
            />
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * With memo, a row is drawn again only if its document, the flag or the actions have changed by
 * reference, which spares the other rows when one document is replaced.
 */
const DocumentTableRow = memo(function DocumentTableRow({ document, showWorkspace, actions }: ItemProps) {
  const { title, taskTitle } = document;
  // The text is repeated as the title attribute, so that the full value can still be read on hover
  // where the cell shows only part of it.
  const textCell = (name: TableColumn[0], text: string) => (
    <td className={columnLook(name)} title={text}>
      <span className="few-lines">{text}</span>
    </td>
  );
  // Only the first cell opens the document. It is a real button, which makes it reachable by
  // keyboard, and it stays apart from the edit and delete buttons, since buttons must not be
  // nested. The delete label includes the title, so that a screen reader can tell the rows apart.
  return (
    <tr aria-label={title}>
      <td>
        <button
          type="button"
          className="record-row__open document-table__open"
          title={title}
          onClick={() => actions.open(document)}
        >
          <FileKindBadge fileName={document.fileName} isSmall />
          <span className="record-row__text">
            <span className="archive__title few-lines">{title}</span>
            {taskTitle && <span className="archive__line one-line">{taskTitle}</span>}
            <ExpiryBadge document={document} />
          </span>
        </button>
      </td>
      {textCell('number', document.number)}
      <td className={columnLook('type')}>
        {document.typeName ? (
          <DocumentType document={document} />
        ) : (
          <span className="muted">{texts.untyped}</span>
        )}
      </td>
      <td>
        <DocumentStatusChip document={document} />
      </td>
      <td className={classes('figures', columnLook('documentDate'))}>{formatDay(document.documentDate)}</td>
      {textCell('people', document.people)}
      {showWorkspace && textCell('workspace', document.workspaceName)}
      <td className={columnLook('actions')}>
        <EditDocumentButton document={document} />
        <IconButton
          icon="trash"
          label={`${texts.delete}: ${title}`}
          onClick={() => actions.remove(document)}
        />
      </td>
    </tr>
  );
});

export function DocumentCardGrid({ items, showWorkspace }: ViewProps) {
  const actions = useDocumentActions();
  return (
    <ul aria-label={texts.title} className="document-cards">
      {items.map((document) => (
        <DocumentCard key={document.id} document={document} showWorkspace={showWorkspace} actions={actions} />
      ))}
    </ul>
  );
}

const DocumentCard = memo(function DocumentCard({ document, showWorkspace, actions }: ItemProps) {
  // Number, people and task title share one line, and empty ones are dropped before joining, so
  // that no separator is left over: "12", "" and "Report" give "12 · Report".
  const { title, number, people, taskTitle } = document;
  // Shown once per card, but in one of two places: under the title when the workspace is hidden,
  // otherwise in the footer, because the workspace name takes the line under the title.
  const date = formatDay(document.documentDate);
  // Only the wording depends on canRemake; the button calls the same edit action in both cases.
  const editLabel = document.canRemake ? texts.editContent : texts.editInfo;
  return (
    <li aria-label={title} className="document-card">
      <button
        type="button"
        className="document-card__open"
        title={title}
        onClick={() => actions.open(document)}
      >
        <FileKindBadge fileName={document.fileName} />
        <span className="record-row__text">
          <span className="archive__title few-lines">{title}</span>
          <span className="archive__line one-line">{showWorkspace ? document.workspaceName : date}</span>
        </span>
      </button>
      <div className="document-card__labels small">
        <DocumentStatusChip document={document} />
        <DocumentType document={document} />
      </div>
      <p className="archive__line one-line">{[number, people, taskTitle].filter(Boolean).join(' · ')}</p>
      <ExpiryBadge document={document} />
      <div className="document-card__footer">
        {showWorkspace && <span className="document-row__detail">{date}</span>}
        <DocumentFileCount document={document} />
        <Button
          variant="ghost"
          className="document-card__edit"
          aria-label={`${editLabel}: ${title}`}
          title={editLabel}
          onClick={() => actions.edit(document)}
        >
          <Icon name="edit" />
          {texts.edit}
        </Button>
        <MoreMenu
          label={texts.moreOf(title)}
          items={[
            { label: texts.openInfo, icon: 'document', onSelect: () => actions.open(document) },
            { label: texts.delete, icon: 'trash', isDanger: true, onSelect: () => actions.remove(document) },
          ]}
        />
      </div>
    </li>
  );
});
