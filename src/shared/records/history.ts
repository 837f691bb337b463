/** One recorded change of a task or a document. */
export interface HistoryEntry {
  id: string;
  action: string;
  oldValue: string | null;
  newValue: string | null;
  createdAt: number;
}
