/*
 * Draws a document's progress as a row of clickable steps joined by lines. The steps and their
 * states are computed from the document and the workspace's named statuses; the list then tells
 * each step how its neighbours look, so that the two half lines between them match. A click hands
 * the chosen status to the caller and changes nothing here: the row moves when a changed document
 * comes in.
 */
import { type DocumentStep, documentSteps, type NamedStatus } from '@qor/core/document-steps';
import { DocumentStatus } from '@qor/core/documents';
import { formatDay } from '@qor/core/formats';
import { useEffect, useRef } from 'react';
import type { DocumentDetails } from '../../../../shared/records/documents';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';
import type { StatusChoice } from '../document-fields';

/** More steps don't fit the drawer: the line scrolls sideways. */
const MAX_FLAT_STEPS = 7;

/**
 * Current and upcoming steps have no entry, so their circles stay empty.
 */
const STEP_ICONS: Partial<Record<DocumentStep['state'], IconName>> = { passed: 'check', skipped: 'minus' };

/**
 * Statuses without a date of their own, such as the archived one, give null. Approval and
 * rejection share the completion date.
 */
function statusStepDate(status: DocumentStatus, document: DocumentDetails): string | null {
  if (status === DocumentStatus.DRAFT) return document.documentDate;
  if (status === DocumentStatus.SUBMITTED) return document.submittedOn;
  const isDecision = status === DocumentStatus.APPROVED || status === DocumentStatus.REJECTED;
  return isDecision ? document.completedOn : null;
}

/**
 * A rejected status gets its own look only once it is passed or current; ahead or skipped, it
 * looks like any other step.
 */
function stepCircleLook(status: DocumentStatus, state: DocumentStep['state']) {
  if (state === 'ahead' || state === 'skipped') return state;
  return status === DocumentStatus.REJECTED ? 'rejected' : 'reached';
}

/** The line that leads to a step. */
type Connector = 'reached' | 'ahead' | 'none';

/**
 * A skipped step still counts as reached, so the line runs through it without a gap up to the
 * current step. Past the last step there is nothing to lead to.
 */
function connectorTo(step: DocumentStep | undefined): Connector {
  if (!step) return 'none';
  return step.state === 'ahead' ? 'ahead' : 'reached';
}

/**
 * One fixed status can stand in the row several times under different names, so the status alone
 * would repeat as a key: "submitted:boss" and "submitted:chief" differ, and a step without a name
 * ends in the colon.
 */
const stepKey = ({ status, customStatusId }: Pick<DocumentStep, 'status' | 'customStatusId'>) =>
  `${status}:${customStatusId ?? ''}`;

interface StatusStepperProps {
  document: DocumentDetails;
  ownStatuses: readonly NamedStatus[];
  onChange(choice: StatusChoice): void;
}

/** Where the document stands on its way from the draft to the archive; a click on a step takes it there. */
export function StatusStepper({ document, ownStatuses, onChange }: StatusStepperProps) {
  const steps = documentSteps(document, ownStatuses);
  const line = useRef<HTMLOListElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another step has become the current one
  useEffect(() => {
    // Not scrollIntoView, which would also move the drawer away from what the user is editing.
    const list = line.current!;
    const current = list.querySelector<HTMLElement>('[aria-current]');
    // Centres the current step. At offset 600 with width 80 in a list 500 wide, the scroll is 600
    // - (500 - 80) / 2 = 390. A negative result near the start is clamped to 0 by the browser.
    if (current) list.scrollLeft = current.offsetLeft - (list.clientWidth - current.offsetWidth) / 2;
  }, [stepKey(document)]);

  return (
    <div>
      <ol
        ref={line}
        aria-label={uiTexts.document.progress}
        className={classes('status-stepper', steps.length > MAX_FLAT_STEPS && 'status-stepper--long')}
      >
        {steps.map((step, index) => (
          <StatusStep
            key={stepKey(step)}
            step={step}
            document={document}
            isLastOfStatus={steps[index + 1]?.status !== step.status}
            before={index === 0 ? 'none' : connectorTo(step)}
            after={connectorTo(steps[index + 1])}
            onChange={onChange}
          />
        ))}
      </ol>
      {steps.some(({ state }) => state === 'skipped') && (
        <p className="status-stepper__note muted small">{uiTexts.document.skippedSteps}</p>
      )}
    </div>
  );
}

interface StatusStepProps extends Pick<StatusStepperProps, 'document' | 'onChange'> {
  step: DocumentStep;
  /** Of the steps that one fixed status has under its names, only the last shows the date. */
  isLastOfStatus: boolean;
  before: Connector;
  after: Connector;
}

function StatusStep({ step, document, isLastOfStatus, before, after, onChange }: StatusStepProps) {
  const { status, customStatusId, state } = step;
  const isCurrent = state === 'current';
  // The current step prefers the name held by the document itself, then the step's own name, then
  // the fixed text for the status.
  const name = (isCurrent && document.customStatusName) || step.name || uiTexts.document.statuses[status];
  // The current step shows its date even when more steps of the same status follow; a passed one
  // does so only as the last of its status. Skipped and upcoming steps show none.
  const date = (isCurrent || (state === 'passed' && isLastOfStatus)) && statusStepDate(status, document);
  const icon = STEP_ICONS[state];
  return (
    <li className="status-step">
      <button
        type="button"
        className="status-step__button"
        aria-label={uiTexts.document.setStatus(name)}
        aria-current={isCurrent ? 'step' : undefined}
        title={uiTexts.document.stepStates[state]}
        onClick={() => {
          // A click on the current step sends nothing. Otherwise exactly one of the two is sent,
          // the name's id taking precedence over the fixed status.
          if (!isCurrent) onChange(customStatusId ? { customStatusId } : { status });
        }}
      >
        <span className="status-step__track">
          <span className={`status-step__line status-step__line--${before}`} />
          <span className={`status-step__circle status-step__circle--${stepCircleLook(status, state)}`}>
            {icon && <Icon name={icon} size={12} />}
          </span>
          <span className={`status-step__line status-step__line--${after}`} />
        </span>
        <span className="status-step__name">{name}</span>
      </button>
      {date && <span className="status-step__date figures">{formatDay(date)}</span>}
    </li>
  );
}
