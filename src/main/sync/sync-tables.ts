/** What the personal workspace is called between devices, each of which has its own id for it. */
export const PERSONAL = 'personal';

/** A column of a table that holds ids of another table's rows. */
export interface Reference {
  table: string;
  column: string;
  /** The column is a JSON text with such ids somewhere inside. */
  isJson?: true;
}

export interface SyncTableSpec {
  name: string;
  /** The column that holds the workspace, or with `parent` the id of the row whose workspace it is. */
  workspace: { column: string; parent?: string };
  /** Two live rows that agree in these columns are twins: the same thing, made on two devices. */
  naturalKey?: readonly string[];
  /** What has to point at the survivor when twins merge. */
  references?: readonly Reference[];
  /** A row describes a stored file, whose content travels apart from it. */
  file?: true;
  /** Where a row names the stored file that it cannot do without. */
  currentFile?: Reference;
  /** Where a row names the one with which it is removed. */
  owner?: Reference;
  /** Tags and chosen options have no ids of their own and travel inside their task. */
  parts?: true;
  appendOnly?: true;
  /** The column that identifies a row, where that is not `id`. */
  key?: string;
}

const OWN = { column: 'workspace_id' };
const OF_TASK = { parent: 'tasks', column: 'task_id' };
const OF_DOCUMENT = { parent: 'documents', column: 'document_id' };

const at = (table: string, column: string): Reference => ({ table, column });
const inside = (table: string, column: string): Reference => ({ table, column, isJson: true });

function label(name: string, ...references: Reference[]): SyncTableSpec {
  return { name, workspace: OWN, naturalKey: ['workspace_id', 'name_key'], references };
}

/** Every table whose rows travel, each after the tables that it points at. The migrations capture the same ones. */
export const SYNC_TABLES: readonly SyncTableSpec[] = Object.freeze([
  { name: 'workspaces', workspace: { column: 'id' } },
  { ...label('task_statuses', at('tasks', 'status_id')), naturalKey: ['workspace_id', 'name', 'category'] },
  label('categories', at('tasks', 'category_id')),
  label('tags', at('task_tags', 'tag_id')),
  label(
    'classifications',
    at('classification_options', 'classification_id'),
    at('task_options', 'classification_id'),
  ),
  {
    ...label('classification_options', at('task_options', 'option_id')),
    naturalKey: ['classification_id', 'name_key'],
    owner: at('classifications', 'classification_id'),
  },
  label(
    'document_types',
    at('documents', 'type_id'),
    at('document_templates', 'type_id'),
    inside('document_templates', 'sheet_settings'),
  ),
  label('document_statuses', at('documents', 'custom_status_id')),
  label('choice_lists', inside('document_templates', 'fields'), inside('template_files', 'fields')),
  {
    name: 'document_templates',
    workspace: OWN,
    currentFile: at('template_files', 'workbook_file_id'),
  },
  { name: 'template_files', workspace: { parent: 'document_templates', column: 'template_id' }, file: true },
  { name: 'tasks', workspace: OWN, parts: true, owner: at('tasks', 'parent_id') },
  { name: 'attachments', workspace: OF_TASK, file: true, owner: at('tasks', 'task_id') },
  { name: 'checklist_items', workspace: OF_TASK },
  { name: 'reminders', workspace: OF_TASK },
  { name: 'task_history', workspace: OWN, appendOnly: true },
  { name: 'documents', workspace: OWN },
  { name: 'document_files', workspace: OF_DOCUMENT, file: true, owner: at('documents', 'document_id') },
  { name: 'generated_documents', workspace: OF_DOCUMENT, key: 'document_id' },
  { name: 'document_reminders', workspace: OF_DOCUMENT },
  { name: 'document_history', workspace: OWN, appendOnly: true },
  { name: 'focus_sessions', workspace: OWN },
  { name: 'report_templates', workspace: OWN, currentFile: at('report_template_files', 'file_id') },
  {
    name: 'report_template_files',
    workspace: { parent: 'report_templates', column: 'template_id' },
    file: true,
  },
]);

/** A map, not an object: the names that are looked up come from other devices. */
export const SYNC_TABLE: ReadonlyMap<string, SyncTableSpec> = new Map(
  SYNC_TABLES.map((table) => [table.name, table]),
);

export const ORDER: ReadonlyMap<string, number> = new Map(
  SYNC_TABLES.map(({ name }, place) => [name, place]),
);

export const FILE_TABLES: readonly string[] = SYNC_TABLES.filter(({ file }) => file).map(({ name }) => name);

export const WORKSPACE_COLUMNS: ReadonlySet<string> = new Set(['workspace_id']);

export const keyColumn = (table: SyncTableSpec) => table.key ?? 'id';
