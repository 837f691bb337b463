/*
 * Lets the user choose what a report template writes: the states and text to filter by, the layout
 * of the rows, and their order. The panel holds no state. It draws what `filter` says and reports
 * each change as a patch with only the changed properties, which the caller merges. The counts at
 * the bottom come from `data`, already computed for the period, and so may trail the filter for a
 * moment.
 */
import {
  MAX_FILTER_LENGTH,
  REPORT_SORTS,
  REPORT_STATES,
  type ReportFilter,
  type ReportSort,
  type ReportState,
} from '@qor/core/report-files';
import type { ReactNode } from 'react';
import type { ReportValues } from '../../screens/reports/report-values';
import { ToggleChip } from '../../screens/shared/toggle-chip';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';
import { Field } from '../../ui/field';
import { Select, TextInput } from '../../ui/inputs';

const texts = uiTexts.report.file;

/** Two flags of the filter, offered as one choice. */
const REPORT_LAYOUTS = {
  work: { includesSubtasks: false, stepsOnly: false },
  below: { includesSubtasks: true, stepsOnly: false },
  steps: { includesSubtasks: false, stepsOnly: true },
} as const;
/**
 * Derived from the keys above, so a new layout there makes the compiler ask for its picture as
 * well.
 */
type ReportLayout = keyof typeof REPORT_LAYOUTS;

/** The rows of work and the rows of steps in each layout's pictogram. */
const PICTURES: Record<ReportLayout, { work?: string; steps?: string }> = {
  work: { work: 'M2 9h24M2 15h24' },
  below: { work: 'M2 3h24M2 21h24', steps: 'M9 9h17M9 15h17' },
  steps: { steps: 'M2 6h24M2 12h24M2 18h24' },
};

/**
 * The way back from the two flags to one choice. `stepsOnly` is tested first, so a filter with
 * both flags set shows as "steps". Choosing a layout writes both flags at once, so nothing of the
 * former layout stays behind.
 */
function reportLayoutOf({ stepsOnly, includesSubtasks }: ReportFilter): ReportLayout {
  if (stepsOnly) return 'steps';
  return includesSubtasks ? 'below' : 'work';
}

interface ReportFilterPanelProps {
  filter: ReportFilter;
  /** What the filter gives for the period on screen. */
  data: ReportValues;
  onChange(patch: Partial<ReportFilter>): void;
}

/** Which work a report template writes, as which rows and in which order. */
export function ReportFilterPanel({ filter, data, onChange }: ReportFilterPanelProps) {
  function toggle(toggled: ReportState): void {
    // Comparing the two booleans flips the toggled state and keeps the others. With A and B on and
    // B toggled, A gives true !== false and stays, while B gives true !== true and drops out. The
    // result follows the order of `REPORT_STATES`, not the order of the clicks.
    const states = REPORT_STATES.filter((state) => filter.states.includes(state) !== (state === toggled));
    // Turning off the last state is ignored, so this panel never sends a filter without states.
    if (states.length > 0) onChange({ states });
  }

  // The radio buttons share one name, which makes the browser treat them as a group with arrow
  // keys, and each is checked by comparing its layout with the one read back from the flags.
  return (
    <>
      <ReportFilterSection title={texts.filter}>
        <fieldset className="report-row" aria-label={texts.states}>
          {REPORT_STATES.map((state) => (
            <ToggleChip key={state} isOn={filter.states.includes(state)} onClick={() => toggle(state)}>
              {uiTexts.task.states[state]}
            </ToggleChip>
          ))}
        </fieldset>
        <Field label={texts.text}>
          <TextInput
            placeholder={texts.textPlaceholder}
            maxLength={MAX_FILTER_LENGTH}
            value={filter.text}
            onChange={({ target }) => onChange({ text: target.value })}
          />
        </Field>
      </ReportFilterSection>
      <ReportFilterSection title={texts.layout}>
        <div role="radiogroup" aria-label={texts.layout}>
          {(Object.keys(REPORT_LAYOUTS) as ReportLayout[]).map((layout) => (
            <label key={layout} className="report-layout">
              <input
                type="radio"
                name="report-layout"
                checked={layout === reportLayoutOf(filter)}
                onChange={() => onChange(REPORT_LAYOUTS[layout])}
              />
              <ReportLayoutPicture layout={layout} />
              <span>
                {texts.layouts[layout][0]}
                <span className="report-layout__hint">{texts.layouts[layout][1]}</span>
              </span>
            </label>
          ))}
        </div>
        <p className="muted small">{texts.oneCellHint}</p>
        <Checkbox
          label={texts.hidesDoneSteps}
          checked={filter.hidesDoneSteps}
          onChange={({ target }) => onChange({ hidesDoneSteps: target.checked })}
        />
      </ReportFilterSection>
      <ReportFilterSection title={texts.order}>
        <Select
          aria-label={texts.order}
          value={filter.sort}
          onChange={({ target }) => onChange({ sort: target.value as ReportSort })}
        >
          {REPORT_SORTS.map((sort) => (
            <option key={sort} value={sort}>
              {texts.sorts[sort]}
            </option>
          ))}
        </Select>
      </ReportFilterSection>
      <p className="muted small">{texts.rows(data.rows.length)}</p>
      {data.isTruncated && <p className="report-warning">{texts.truncated(data.rows.length)}</p>}
    </>
  );
}

function ReportFilterSection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="report-box">
      <h3>{title}</h3>
      {children}
    </section>
  );
}

function ReportLayoutPicture({ layout }: { layout: ReportLayout }) {
  // A layout may lack one of the two paths. React leaves out an attribute that is undefined, and a
  // path without `d` draws nothing.
  const { work, steps } = PICTURES[layout];
  return (
    <svg width="28" height="24" strokeWidth="3" strokeLinecap="round" aria-hidden="true">
      <path d={work} stroke="var(--accent)" />
      <path d={steps} stroke="var(--muted)" />
    </svg>
  );
}
