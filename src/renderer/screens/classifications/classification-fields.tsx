import type { ClassificationRecord } from '../../../shared/records/workspaces';
import './classification-fields.css';
import { ClassificationSelect } from './classification-select';

interface ClassificationFieldsProps {
  classifications: readonly ClassificationRecord[];
  /** The chosen option of each classification, by the classification's id. */
  values: Readonly<Record<string, string | null | undefined>>;
  onChange(classificationId: string, optionId: string | null): unknown;
}

export function ClassificationFields({ classifications, values, onChange }: ClassificationFieldsProps) {
  if (classifications.length === 0) return null;
  return (
    <div className="classification-fields">
      {classifications.map((classification) => (
        <ClassificationSelect
          key={classification.id}
          classification={classification}
          value={values[classification.id] ?? null}
          onChange={(optionId) => onChange(classification.id, optionId)}
        />
      ))}
    </div>
  );
}
