/** More entries than one change of a document ever writes. */
const ENTRIES_OF_A_CHANGE = 12;

/**
 * A condition over an entry `entry` of the history of documents. A named status brings the fixed one that it stands
 * for; both are recorded, and only the name is told.
 */
export const SAID_ONCE_SQL = `(entry.action <> 'status' OR NOT EXISTS (
  SELECT 1 FROM document_history AS named
  WHERE named.document_id = entry.document_id AND named.created_at = entry.created_at
    AND named.rowid BETWEEN entry.rowid AND entry.rowid + ${ENTRIES_OF_A_CHANGE}
    AND named.action = 'custom_status' AND named.new_value IS NOT NULL))`;
