import { DocumentStatus, IS_IN_PROGRESS } from './documents';

/** A status that a workspace named itself; it stands for one of the fixed ones. */
export interface NamedStatus {
  id: string;
  name: string;
  baseStatus: DocumentStatus;
}

interface StatusOfDocument {
  status: DocumentStatus;
  customStatusId?: string | null;
}

export interface DocumentProgress extends StatusOfDocument {
  /** The fixed statuses before and after each of the last status changes, the oldest first. */
  statusTrail: readonly DocumentStatus[];
  submittedOn: string | null;
  completedOn: string | null;
}

interface StatusStep extends StatusOfDocument {
  name?: string;
}

export interface DocumentStep extends StatusStep {
  state: 'passed' | 'current' | 'ahead' | 'skipped';
}

type Decision = typeof DocumentStatus.APPROVED | typeof DocumentStatus.REJECTED;

/** The decision that holds and the last status before the archive; going back to work undoes a decision. */
function courseOf({ statusTrail, status }: DocumentProgress) {
  let decision: Decision = DocumentStatus.APPROVED;
  let reached: DocumentStatus = DocumentStatus.DRAFT;
  for (const passed of [...statusTrail, status]) {
    if (passed === DocumentStatus.ARCHIVED) continue;
    if (IS_IN_PROGRESS.has(passed)) decision = DocumentStatus.APPROVED;
    if (passed === DocumentStatus.APPROVED || passed === DocumentStatus.REJECTED) decision = passed;
    reached = passed;
  }
  return { decision, reached };
}

/** A fixed status as the workspace shows it: by its own names, and plainly where the document needs it. */
function stepsOfStatus(
  base: DocumentStatus,
  document: StatusOfDocument,
  ownStatuses: readonly NamedStatus[],
): StatusStep[] {
  const named = ownStatuses
    .filter(({ baseStatus }) => baseStatus === base)
    .map(({ id, name }): StatusStep => ({ status: base, customStatusId: id, name }));
  const customStatusId = document.customStatusId ?? null;
  const isWithoutName =
    document.status === base && named.every((step) => step.customStatusId !== customStatusId);
  if (isWithoutName) return [{ status: base, customStatusId }, ...named];
  return named.length > 0 ? named : [{ status: base }];
}

/** The way of a document from its draft to the archive, with the place where it stands. */
export function documentSteps(
  document: DocumentProgress,
  ownStatuses: readonly NamedStatus[] = [],
): DocumentStep[] {
  const { decision, reached } = courseOf(document);
  const line: DocumentStatus[] = [
    DocumentStatus.DRAFT,
    DocumentStatus.PENDING,
    DocumentStatus.SUBMITTED,
    DocumentStatus.REVIEWING,
    decision,
    DocumentStatus.COMPLETED,
    DocumentStatus.ARCHIVED,
  ];
  const dated = document.submittedOn ? DocumentStatus.SUBMITTED : DocumentStatus.DRAFT;
  const furthest = Math.max(line.indexOf(reached), line.indexOf(document.completedOn ? decision : dated));

  const steps = line.flatMap((base) => stepsOfStatus(base, document, ownStatuses));
  const current = steps.findIndex(
    (step) =>
      step.status === document.status && (step.customStatusId ?? null) === (document.customStatusId ?? null),
  );
  const isArchived = document.status === DocumentStatus.ARCHIVED;
  return steps.map((step, index): DocumentStep => {
    if (index > current) return { ...step, state: 'ahead' };
    if (index === current) return { ...step, state: 'current' };
    const isSkipped = isArchived && line.indexOf(step.status) > furthest;
    return { ...step, state: isSkipped ? 'skipped' : 'passed' };
  });
}
