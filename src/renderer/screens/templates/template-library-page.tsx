/*
 * Shows a workspace's templates in one of two categories, chosen by the search parameters of the
 * address and not by component state. A click or an arrow key on a category tab rewrites those
 * parameters, and the new address decides which panel is drawn. The document panel loads its list
 * over IPC and uses the result twice: to size the drop zone, and to choose between the browser and
 * a short how-to. A parameter can also ask for the panel with choosing already begun, and it is
 * cleared once the start is reported.
 */
import { type KeyboardEvent, useId } from 'react';
import { useSearchParams } from 'react-router';
import './library/library.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { QueryView } from '../../ui/query-view';
import { useWorkspace } from '../workspace/workspace-context';
import { WorkspaceReportTemplates } from './library/report-templates';
import { TemplateBrowser } from './library/template-browser';
import { TemplateDropZone } from './library/template-import';
import { templatesPath } from './template-actions';

const texts = uiTexts.template;

/**
 * The keys are the categories and their order is the order of the tabs. switchByArrow relies on
 * there being two.
 */
const CATEGORY_ICONS = { document: 'template', report: 'chart' } as const;
type Category = keyof typeof CATEGORY_ICONS;

/** The templates of a workspace: those that make documents, or with "?kind=report" those that reports fill. */
export function WorkspaceTemplatesTab() {
  const workspace = useWorkspace();
  // A new set of parameters replaces the whole query, so a switch of category also drops "add".
  // With `replace` the browser's Back button doesn't step through the tabs.
  const [parameters, setParameters] = useSearchParams();
  // An unknown "kind", or none, falls back to documents, so a mistyped address still shows a
  // panel.
  const category = parameters.get('kind') === 'report' ? 'report' : 'document';
  const panelId = useId();
  return (
    <div className="template-library">
      <TemplateCategoryTabs
        value={category}
        panelId={panelId}
        onChange={(kind) => setParameters(kind === 'report' ? { kind } : {}, { replace: true })}
      />
      <div id={panelId} role="tabpanel" aria-label={texts.categories[category]} className="template-library">
        {category === 'report' ? (
          <WorkspaceReportTemplates workspaceId={workspace.id} />
        ) : (
          <DocumentTemplatesPanel
            startsChoosing={parameters.get('add') === '1'}
            onStarted={() => setParameters({}, { replace: true })}
          />
        )}
      </div>
    </div>
  );
}

interface TemplateCategoryTabsProps {
  value: Category;
  panelId: string;
  onChange(value: Category): void;
}

function TemplateCategoryTabs({ value, panelId, onChange }: TemplateCategoryTabsProps) {
  /** Of two tabs, either arrow leads to the other. */
  function switchByArrow({ key, currentTarget }: KeyboardEvent): void {
    if (key !== 'ArrowLeft' && key !== 'ArrowRight') return;
    // One of the two tabs is unselected at any time, so this finds an element. With a third
    // category it would take the first unselected one, whichever arrow was pressed.
    const other = currentTarget.querySelector<HTMLElement>('[aria-selected="false"]')!;
    // The unselected tab has tabIndex -1 and can't be reached with Tab, so focus is moved from
    // here. The click then takes the same way as one by mouse.
    other.focus();
    other.click();
  }
  return (
    <div
      role="tablist"
      aria-label={texts.categories.label}
      className="template-categories"
      onKeyDown={switchByArrow}
    >
      {(Object.keys(CATEGORY_ICONS) as Category[]).map((category) => (
        <button
          key={category}
          type="button"
          role="tab"
          aria-selected={category === value}
          aria-controls={panelId}
          tabIndex={category === value ? 0 : -1}
          onClick={() => onChange(category)}
        >
          <Icon name={CATEGORY_ICONS[category]} />
          {texts.categories[category]}
        </button>
      ))}
    </div>
  );
}

/**
 * The drop zone stands outside QueryView and so doesn't depend on the list being there. It is
 * large only for a loaded, empty list: before that the length is undefined, which is not 0.
 */
function DocumentTemplatesPanel(choosing: { startsChoosing: boolean; onStarted(): void }) {
  const { id: workspaceId, documentTypes } = useWorkspace();
  const base = templatesPath(workspaceId);
  const query = useQuery(() => ipcClient.templates.list({ workspaceId }), workspaceId);
  return (
    <>
      <TemplateDropZone
        workspaceId={workspaceId}
        base={base}
        isLarge={query.data?.length === 0}
        {...choosing}
      />
      <QueryView query={query}>
        {(templates) =>
          templates.length === 0 ? (
            <TemplateHowTo />
          ) : (
            <TemplateBrowser
              templates={templates}
              types={documentTypes}
              base={base}
              settings={`/w/${workspaceId}/settings`}
            />
          )
        }
      </QueryView>
    </>
  );
}

function TemplateHowTo() {
  return (
    <ol className="template-how-to">
      {texts.how.map(([title, text], index) => (
        <li key={title}>
          <span className="template-how-to__number">{index + 1}</span>
          <strong>{title}</strong>
          <p className="muted">{text}</p>
        </li>
      ))}
    </ol>
  );
}
