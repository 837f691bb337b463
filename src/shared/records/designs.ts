/** Why a field's place cannot take a value, by the field's id. */
export type FieldProblems = Record<string, string>;

/** The unsaved design of a template after an edit, an undo or a redo. */
export interface DraftState<Field> {
  fields: Field[];
  problems: FieldProblems;
  canUndo: boolean;
  canRedo: boolean;
  /** Rises with every change of the file, so that previews know when to load again. */
  revision: number;
}

/** What an opened design says about its draft. */
export interface DesignProgress {
  isDirty: boolean;
  canUndo: boolean;
  canRedo: boolean;
  revision: number;
}

/** A file that a template has or had. */
export interface TemplateVersionRecord {
  id: string;
  fileName: string;
  sizeBytes: number;
  createdAt: number;
  isCurrent: boolean;
}
